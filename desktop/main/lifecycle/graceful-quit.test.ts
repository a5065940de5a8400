import { readdirSync } from 'node:fs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GRACEFUL_QUIT_FALLBACK_MS } from '../settings';
import { endTestHosts, startTestHost } from '../testing/test-host';
import { createTestFolder } from '../testing/test-store';
import { quitDesktopApp } from './graceful-quit';
import type { DesktopHost } from './host';
import { cancelUpdateInstallQuit, prepareForUpdateInstallQuit } from './update-install';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(async () => {
  await endTestHosts();
});

/** Records the name of each service when it is closed. */
function recordClosing({ remoteApi, updateService, aiJobWebSocket, rendererServer, exportWorker }: DesktopHost) {
  const closed: string[] = [];
  const record = (name: string) => () => {
    closed.push(name);
  };
  if (remoteApi) vi.spyOn(remoteApi, 'stopAuthMaintenance').mockImplementation(record('session upkeep'));
  if (updateService) vi.spyOn(updateService, 'stopAutomaticChecks').mockImplementation(record('update checks'));
  if (aiJobWebSocket) vi.spyOn(aiJobWebSocket, 'close').mockImplementation(record('job socket'));
  vi.spyOn(rendererServer, 'close').mockImplementation(record('page server'));
  vi.spyOn(exportWorker, 'close').mockImplementation(record('export worker'));
  return closed;
}

const ALL = ['session upkeep', 'update checks', 'job socket', 'page server', 'export worker'];

it('ends at once when nothing is pending, whatever triggers the quit and however often', async () => {
  const { host, shell, window } = await startTestHost();
  const closed = recordClosing(host);
  window().page.hasGuard = true;
  shell.app.quit();
  quitDesktopApp(host);
  expect(shell.windows()).toHaveLength(0);
  expect(shell.trays[0]?.isDestroyed).toBe(true);
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(closed).toEqual(ALL);
  expect(host.gracefulQuitFallbackTimer).toBeNull();
});

it('reports a sign-out to the service first', async () => {
  const { host, shell } = await startTestHost();
  const closed = recordClosing(host);
  let finish = () => {};
  if (host.remoteApi) {
    vi.spyOn(host.remoteApi, 'waitForPendingRemoteTasks').mockReturnValue(
      new Promise((resolve) => {
        finish = resolve;
      }),
    );
  }
  quitDesktopApp(host);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(closed).toEqual([]);
  finish();
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
});

it('finishes files that are being written, each with the full time limit', async () => {
  const { host, shell } = await startTestHost();
  const closed = recordClosing(host);
  const write = { done: () => {}, end: () => {} };
  if (host.nativeFiles) {
    vi.spyOn(host.nativeFiles, 'waitForRunningWrites').mockImplementation((onFileDone) => {
      write.done = onFileDone;
      return new Promise((resolve) => {
        write.end = resolve;
      });
    });
  }
  vi.useFakeTimers();
  quitDesktopApp(host);
  for (let file = 0; file < 3; file++) {
    await vi.advanceTimersByTimeAsync(GRACEFUL_QUIT_FALLBACK_MS - 1);
    write.done();
  }
  expect([shell.exitCodes, closed]).toEqual([[], []]);
  write.end();
  vi.useRealTimers();
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(console.warn).not.toHaveBeenCalled();
});

it('leaves no export half done', async () => {
  const { host, shell } = await startTestHost();
  const outputDirectory = createTestFolder();
  const data = Buffer.alloc(100_000);
  const files = Array.from({ length: 200 }, (_, index) => ({ relativePath: `${index}.png`, data }));
  host.nativeFiles?.exportFiles({ outputDirectory, files });
  await vi.waitUntil(() => readdirSync(outputDirectory).length > 0, { interval: 1 });
  quitDesktopApp(host);
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]), 20_000);
  expect(readdirSync(outputDirectory)).toHaveLength(200);
});

it('closes its services even when the application ends before a quit is complete', async () => {
  const { host, shell } = await startTestHost();
  const closed = recordClosing(host);
  if (host.remoteApi) {
    vi.spyOn(host.remoteApi, 'waitForPendingRemoteTasks').mockReturnValue(new Promise(() => {}));
  }
  quitDesktopApp(host);
  shell.app.events.emit('will-quit');
  expect(closed).toEqual(ALL);
});

it('ends in any case, even when a service fails to close', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { host, shell } = await startTestHost();
  const closed = recordClosing(host);
  if (host.remoteApi) {
    vi.spyOn(host.remoteApi, 'waitForPendingRemoteTasks').mockReturnValue(new Promise(() => {}));
    vi.spyOn(host.remoteApi, 'stopAuthMaintenance').mockImplementation(() => {
      throw new Error('broken');
    });
  }
  vi.useFakeTimers();
  quitDesktopApp(host);
  await vi.advanceTimersByTimeAsync(GRACEFUL_QUIT_FALLBACK_MS - 1);
  expect(shell.exitCodes).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(shell.exitCodes).toEqual([0]);
  expect(closed).toEqual(ALL.slice(1));
  expect(console.warn).toHaveBeenCalledWith('[Desktop] Graceful quit timed out; forcing app exit.');
});

it('lets the installer of a downloaded update end the host', async () => {
  const { host, shell } = await startTestHost();
  host.exportWorker.ensureWindow().catch(() => {}); // the last window to close
  const installUpdate = vi.fn(() => true);
  if (host.updateService) host.updateService.installUpdate = installUpdate;
  quitDesktopApp(host);
  await vi.waitFor(() => expect(installUpdate).toHaveBeenCalledWith(false));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([shell.exitCodes, shell.windows()]).toEqual([[], []]);
  prepareForUpdateInstallQuit(host);
  shell.app.quit();
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
});

it('continues when an install is cancelled', async () => {
  const { host, shell, window } = await startTestHost();
  prepareForUpdateInstallQuit(host);
  expect(host.desktopTray).toBeNull();
  cancelUpdateInstallQuit(host);
  await vi.waitFor(() => expect(host.desktopTray).not.toBeNull());
  window().close();
  expect(window().isVisible).toBe(false);
  expect(shell.exitCodes).toEqual([]);
});
