import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { UpdateStatus } from '@/desktop/shared/updates';
import { FakeShell } from '@/desktop/shell/testing/fake-shell';
import { type Service, startService } from '@/service';
import type { DesktopStore } from '../store/desktop-store';
import { createTestFolder, openTestStore, removeTestStores } from '../testing/test-store';
import { normalizeReleaseNotes, progressToStatus } from './status-patches';
import {
  installRelease,
  openInstallation,
  publishTestRelease,
  readCurrentRelease,
  readNextRelease,
  type TestInstallation,
} from './testing/releases';
import {
  AUTOMATIC_CHECK_INTERVAL_MS,
  AUTOMATIC_START_DELAY_MS,
  DesktopUpdateService,
  type DesktopUpdateServiceOptions,
} from './update-service';

const PENDING = 'desktop_update_pending_install';

let feed: string;
let remote: Service;
let installed: TestInstallation;
let store: DesktopStore;

beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  feed = createTestFolder();
  remote = await startService({ feed });
  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.2.0');
  vi.stubEnv('GLIMBRA_API_BASE_URL', remote.origin);
  vi.stubEnv('GLIMBRA_DESKTOP_UPDATE_URL', `${remote.origin}/updates/stable`);
  installed = installRelease('1.2.0');
  store = await openTestStore();
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await remote.close();
  vi.unstubAllEnvs();
  removeTestStores();
});

function start(options: Partial<DesktopUpdateServiceOptions> = {}) {
  const shell = new FakeShell();
  const window = shell.createWindow({ title: '', width: 1, height: 1, profile: 'main' });
  const { installation } = installed;
  const updates = new DesktopUpdateService({
    app: shell.app,
    store,
    getMainWindow: () => window,
    installation,
    ...options,
  });
  return { updates, shell, sent: () => window.page.sent.map(({ payload }) => (payload as UpdateStatus).phase) };
}

const publish = (version: string) => publishTestRelease(feed, version, installed.signingKey);

test('finds and downloads an update, installs it with a restart, and reports the outcome once', async () => {
  await publish('1.3.0');
  const prepareForInstallQuit = vi.fn();
  const { updates, shell, sent } = start({ prepareForInstallQuit });
  expect(await updates.checkForUpdates()).toMatchObject({
    phase: 'downloaded',
    availableVersion: '1.3.0',
    canInstall: true,
    canCheck: false,
    progress: null,
  });
  expect([...new Set(sent())]).toEqual(['idle', 'checking', 'downloading', 'downloaded']);
  expect([updates.installUpdate(), updates.installUpdate()]).toEqual([true, false]);
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(prepareForInstallQuit).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(readFileSync(join(installed.folder, 'started'), 'utf8')).toBe('1.2.0\n'));

  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.3.0');
  const next = start({ installation: openInstallation(installed.folder, '1.3.0', installed.signingKey) }).updates;
  expect(next.consumeInstallResult()).toMatchObject({ status: 'succeeded', fromVersion: '1.2.0', toVersion: '1.3.0' });
  expect([next.consumeInstallResult(), start().updates.consumeInstallResult()]).toEqual([null, null]);
});

test('asks about unsaved work before it quits; a user who stays can install the update later', async () => {
  await publish('1.3.0');
  const confirmLeavingWork = vi.fn(async () => false);
  const prepareForInstallQuit = vi.fn();
  const { updates, shell } = start({ confirmLeavingWork, prepareForInstallQuit });
  await updates.checkForUpdates();
  updates.installUpdate();
  await vi.waitFor(() => expect(updates.getStatus()).toMatchObject({ phase: 'downloaded', canInstall: true }));
  expect([store.getSetting(PENDING), readCurrentRelease(installed.folder)]).toEqual([null, '1.2.0']);
  expect(prepareForInstallQuit).not.toHaveBeenCalled();

  // A quit has already asked about unsaved work.
  expect(updates.installUpdate(false)).toBe(true);
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(confirmLeavingWork).toHaveBeenCalledOnce();
  expect(readNextRelease(installed.folder)).toBe('1.3.0');
});

test('leaves the download to the user when automatic downloads are off', async () => {
  vi.stubEnv('GLIMBRA_DESKTOP_AUTO_DOWNLOAD_UPDATES', 'false');
  await publish('1.3.0');
  const { updates } = start();
  expect(await updates.checkForUpdates()).toMatchObject({ phase: 'available', canDownload: true, canCheck: false });
  remote.answerNext({ path: `/updates/stable/Glimbra-1.3.0-${process.platform}-${process.arch}.tar.gz`, status: 500 });
  expect(await updates.downloadUpdate()).toMatchObject({
    phase: 'error',
    error: 'The update server returned status 500. Please try again later.',
    canDownload: true,
    canCheck: true,
  });
  expect(await updates.downloadUpdate()).toMatchObject({ phase: 'downloaded', error: null });
});

test('offers no version that the service would refuse', async () => {
  await publish('1.3.0');
  const { updates } = start();
  await updates.checkForUpdates();
  remote.requireVersion({ minimumVersion: '1.4.0' });
  expect(await updates.checkForUpdates()).toMatchObject({ phase: 'downloaded', canInstall: false, canCheck: true });
  expect(updates.installUpdate()).toBe(false);
  remote.requireVersion({ minimumVersion: '1.3.0' });
  expect(await updates.checkForUpdates()).toMatchObject({ phase: 'downloaded', canInstall: true });
  // The minimum version rises while the application prepares to quit.
  updates.installUpdate();
  remote.requireVersion({ minimumVersion: '1.4.0' });
  await updates.compatibility.refresh();
  await vi.waitFor(() =>
    expect(updates.getStatus()).toMatchObject({
      phase: 'downloaded',
      error: 'A newer Desktop update is required. Check for updates again.',
      canInstall: false,
      canCheck: true,
    }),
  );
  expect(store.getSetting(PENDING)).toBeNull();
});

test("starts no install that can't be recorded, and none while the system shuts down", async () => {
  await publish('1.3.0');
  const { updates } = start();
  await updates.checkForUpdates();
  const setSetting = vi.spyOn(store, 'setSetting').mockImplementation(() => {
    throw new Error('database or disk is full');
  });
  expect(updates.installUpdate()).toBe(false);
  expect(updates.getStatus()).toMatchObject({ phase: 'downloaded', error: 'database or disk is full' });
  setSetting.mockRestore();
  updates.deferForSystemShutdown();
  expect(updates.installUpdate(false)).toBe(false);
});

test('a quit continues when its install fails', async () => {
  await publish('1.3.0');
  const cancelInstallQuit = vi.fn();
  const { updates, shell } = start({
    cancelInstallQuit,
    waitForInstallQuit: async () => {
      throw new Error('no room');
    },
  });
  await updates.checkForUpdates();
  updates.installUpdate(false);
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(cancelInstallQuit).toHaveBeenCalledOnce();
  expect(updates.getStatus()).toMatchObject({ phase: 'error', error: 'no room' });
  expect(readCurrentRelease(installed.folder)).toBe('1.2.0');
});

test('a version that failed to start is installed again on request, but not when the application quits', async () => {
  await publish('1.3.0');
  writeFileSync(join(installed.folder, 'tried'), '1.3.0');
  const { updates, shell } = start();
  expect(await updates.checkForUpdates()).toMatchObject({ phase: 'downloaded', canInstall: true });
  expect(updates.installUpdate(false)).toBe(false);
  expect(updates.installUpdate()).toBe(true);
  await vi.waitFor(() => expect(shell.exitCodes).toEqual([0]));
  expect(readNextRelease(installed.folder)).toBe('1.3.0');

  const waiting = start().updates;
  await waiting.checkForUpdates();
  await publish('1.4.0');
  expect(await waiting.checkForUpdates()).toMatchObject({ phase: 'downloaded', availableVersion: '1.4.0' });
  expect(waiting.installUpdate(false)).toBe(true);
});

test('while a new version is on trial, the next start can still report its failure', () => {
  store.setSetting(PENDING, '{"fromVersion":"1.2.0","targetVersion":"1.3.0","startedAt":5}');
  writeFileSync(join(installed.folder, 'tried'), '1.3.0');
  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.3.0');
  const installation = openInstallation(installed.folder, '1.3.0', installed.signingKey, true);
  expect(start({ installation }).updates.consumeInstallResult()).toMatchObject({ status: 'succeeded' });

  vi.stubEnv('GLIMBRA_DESKTOP_APP_VERSION', '1.2.0');
  expect(start().updates.consumeInstallResult()).toMatchObject({ status: 'failed', targetVersion: '1.3.0' });
  expect(store.getSetting(PENDING)).toBeNull();
});

describe('after an earlier run', () => {
  test.each([
    ['{"fromVersion":"1.1.0","targetVersion":"1.2.0","startedAt":5}', { status: 'succeeded', toVersion: '1.2.0' }],
    ['{"fromVersion":"1.2.0","targetVersion":"1.3.0","startedAt":5}', { status: 'failed', targetVersion: '1.3.0' }],
    ['{"fromVersion":"1.2.0","targetVersion":"1.3.0"}', null],
    ['{"fromVersion":', null],
  ])('reads the record %s of its install as %j', (record, result) => {
    store.setSetting(PENDING, record);
    const { lastInstallResult } = start().updates.getStatus();
    if (result) expect([lastInstallResult, store.getSetting(PENDING)]).toEqual([expect.objectContaining(result), null]);
    else expect(lastInstallResult).toBeNull();
  });

  test.each([
    ['1767225600000', 1_767_225_600_000],
    ['-5', null],
    ['soon', null],
  ])('reads the time "%s" of its last check as %s', (stored, time) => {
    store.setSetting('desktop_update_last_checked_at', stored);
    expect(start().updates.getStatus().lastCheckedAt).toBe(time);
  });
});

test('reports why updates are disabled, but still requests the minimum version', async () => {
  remote.requireVersion({ minimumVersion: '2.0.0' });
  const checkout = start({ installation: null }).updates;
  const compatibility = expect.objectContaining({ required: true, minimumVersion: '2.0.0' });
  expect(await checkout.checkForUpdates()).toMatchObject({
    phase: 'disabled',
    error: 'Desktop updates are available in packaged builds.',
    isPackaged: false,
    canCheck: false,
    compatibility,
  });
  vi.stubEnv('GLIMBRA_DESKTOP_DISABLE_UPDATES', '1');
  expect(start().updates.getStatus()).toMatchObject({
    phase: 'disabled',
    error: 'Desktop update feed is not configured.',
    isPackaged: true,
  });
});

test('checks automatically, with longer delays after repeated failures', async () => {
  vi.useFakeTimers();
  const { updates, shell } = start();
  const status = updates.getStatus();
  const check = vi.spyOn(updates, 'checkForUpdates').mockResolvedValue({ ...status, phase: 'error' });
  const minutes = (count: number) => count * 60_000;
  /** Expects the next check after exactly this delay. */
  const expectCheckAfter = async (delayMs: number) => {
    check.mockClear();
    await vi.advanceTimersByTimeAsync(delayMs - 1);
    expect(check).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(check).toHaveBeenCalledOnce();
  };
  updates.startAutomaticChecks();
  await expectCheckAfter(AUTOMATIC_START_DELAY_MS);
  for (const count of [5, 10, 20, 30]) await expectCheckAfter(minutes(count));
  check.mockResolvedValue({ ...status, phase: 'not-available' });
  await expectCheckAfter(minutes(30));
  check.mockResolvedValue({ ...status, phase: 'error' });
  await expectCheckAfter(AUTOMATIC_CHECK_INTERVAL_MS);
  await expectCheckAfter(minutes(5));
  shell.app.events.emit('resume');
  await expectCheckAfter(AUTOMATIC_START_DELAY_MS);
  updates.stopAutomaticChecks();
  check.mockClear();
  await vi.advanceTimersByTimeAsync(AUTOMATIC_CHECK_INTERVAL_MS);
  expect(check).not.toHaveBeenCalled();
});

test.each([
  [[{ note: 'A' }, 'B', { note: '' }, 5], 'A\nB'],
  [[5], ''],
  ['', null],
  ['Faster', 'Faster'],
  [{}, null],
])('shows the release notes %j as %j', (notes, text) => {
  expect(normalizeReleaseNotes(notes)).toBe(text);
});

test('limits the progress to 100 percent', () => {
  const odd = { percent: 104.2, transferred: 5, total: Number.NaN, bytesPerSecond: 0 };
  expect(progressToStatus(odd)).toEqual({ percent: 100, transferred: 5, total: 0, bytesPerSecond: 0 });
});
