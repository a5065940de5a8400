import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ExportWorkerRenderMessage, ExportWorkerRequest } from '@/desktop/shared/export-worker';
import { FakeShell } from '@/desktop/shell/testing/fake-shell';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { DesktopExportWorker } from './export-worker';

const REQUEST: ExportWorkerRequest = {
  kind: 'png',
  sourceImageDataUrl: 'data:,',
  processingOptions: createDefaultProcessingOptions(),
};
const RESULT = { data: new Uint8Array([1]), mimeType: 'image/png' };

let shell: FakeShell;
let worker: DesktopExportWorker;

beforeEach(() => {
  vi.useFakeTimers();
  shell = new FakeShell();
  worker = new DesktopExportWorker(shell, () => 'glimbra-app://renderer/index.html');
});
afterEach(() => {
  worker.close();
  vi.useRealTimers();
});

function currentWindow() {
  const [window] = shell.windows();
  if (!window) throw new Error('The worker has no window.');
  return window;
}

/** Lets the page load and report that it is ready. */
async function startPage() {
  const { page } = currentWindow();
  page.finishLoading();
  worker.handleReady(page.id);
  await vi.advanceTimersByTimeAsync(0);
  return page;
}

const requestsTo = ({ sent }: { readonly sent: readonly { readonly payload: unknown }[] }) =>
  sent.map(({ payload }) => payload as ExportWorkerRenderMessage);

test('renders side by side in one hidden window, and closes it when idle', async () => {
  const renders = Promise.all([worker.render(REQUEST), worker.render({ ...REQUEST, kind: 'preview' })]);
  const window = currentWindow();
  expect(shell.windows()).toHaveLength(1);
  expect(window.options).toMatchObject({ title: 'Glimbra Export Worker', width: 1024, height: 1024 });
  expect(window.isVisible).toBe(false);
  worker.handleReady(window.page.id + 1);
  window.page.finishLoading();
  expect(window.page.url).toBe('glimbra-app://renderer/export-worker/index.html');
  await vi.advanceTimersByTimeAsync(0);
  expect(window.page.sent).toEqual([]);
  worker.handleReady(window.page.id);
  await vi.advanceTimersByTimeAsync(0);
  const [png, preview] = requestsTo(window.page);
  expect(png).toEqual({ id: expect.stringMatching(/^export_\d+_[a-z0-9]+$/), request: REQUEST });
  worker.handleResult({ id: preview?.id ?? '', result: RESULT });
  await vi.advanceTimersByTimeAsync(119_000);
  expect(window.isDestroyed).toBe(false);
  worker.handleResult({ id: png?.id ?? '', result: RESULT });
  expect(await renders).toEqual([RESULT, RESULT]);
  await vi.advanceTimersByTimeAsync(119_000);
  expect(window.isDestroyed).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(window.isDestroyed).toBe(true);
});

test("makes icon packs one at a time, and starts each time limit when the pack's turn comes", async () => {
  const nothing = { presets: [], selectedPresets: [], selectedSizes: {}, customSizes: {} };
  const pack: ExportWorkerRequest = { ...REQUEST, ...nothing, kind: 'icon-pack' };
  const [late, next] = [worker.render(pack), worker.render(pack)];
  const failed = expect(late).rejects.toThrow('Desktop export worker timed out: icon-pack');
  const page = await startPage();
  expect(requestsTo(page)).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(120_000);
  await failed;
  await vi.advanceTimersByTimeAsync(119_000);
  const [, second] = requestsTo(page);
  worker.handleResult({ id: second?.id ?? '', result: RESULT });
  expect(await next).toEqual(RESULT);
});

test.each([
  [{ error: 'Failed to load image' }, 'Failed to load image'],
  [{ error: 'Failed to load image', result: RESULT }, 'Failed to load image'],
  [{ error: '' }, 'Desktop export worker returned no result'],
  [{}, 'Desktop export worker returned no result'],
])('rejects with the right message when the page responds with %j', async (response, message) => {
  const render = expect(worker.render(REQUEST)).rejects.toThrow(new Error(message));
  const page = await startPage();
  // At run time, a page may omit fields that the types require.
  worker.handleResult({ id: requestsTo(page)[0]?.id ?? '', ...response } as { id: string; error: string });
  await render;
});

test('times out a render without a response, and ignores a late one', async () => {
  const render = expect(worker.render(REQUEST)).rejects.toThrow('Desktop export worker timed out: png');
  const page = await startPage();
  await vi.advanceTimersByTimeAsync(120_000);
  await render;
  worker.handleResult({ id: requestsTo(page)[0]?.id ?? '', result: RESULT });
  await vi.advanceTimersByTimeAsync(120_000);
  expect(shell.windows()).toEqual([]);
});

test.each<[string, () => void, message: string]>([
  [
    'a page that fails to load',
    () => currentWindow().page.emit('load-failed', { description: 'net::ERR_FAILED', url: '' }),
    'Desktop export worker failed to load: net::ERR_FAILED',
  ],
  ['a page that never loads', () => {}, 'Desktop export worker timed out while loading'],
  [
    'a page that never gets ready',
    () => currentWindow().page.finishLoading(),
    'Desktop export worker timed out while starting',
  ],
  ['a window that closes', () => currentWindow().destroy(), 'Desktop export worker is not available'],
])('survives %s: the next render gets another window', async (_, fail, message) => {
  const renders = [worker.render(REQUEST), worker.render(REQUEST)].map((render) =>
    expect(render).rejects.toThrow(new Error(message)),
  );
  fail();
  await vi.advanceTimersByTimeAsync(60_000);
  await Promise.all(renders);
  const next = worker.render(REQUEST);
  expect(shell.windows()).toHaveLength(1);
  const page = await startPage();
  worker.handleResult({ id: requestsTo(page)[0]?.id ?? '', result: RESULT });
  expect(await next).toEqual(RESULT);
});

test('repeats the renders of a page that has crashed, once', async () => {
  const render = worker.render(REQUEST);
  const first = await startPage();
  first.emit('process-gone', { reason: 'SIGKILL', exitCode: null });
  await vi.advanceTimersByTimeAsync(0);
  const second = await startPage();
  expect([second === first, requestsTo(second)]).toEqual([false, [expect.objectContaining({ request: REQUEST })]]);
  worker.handleResult({ id: requestsTo(second)[0]?.id ?? '', result: RESULT });
  expect(await render).toEqual(RESULT);

  const crashingRender = expect(worker.render(REQUEST)).rejects.toThrow('Desktop export worker is not available');
  await vi.advanceTimersByTimeAsync(0);
  second.emit('process-gone', { reason: 'crashed', exitCode: 11 });
  await vi.advanceTimersByTimeAsync(0);
  currentWindow().page.emit('process-gone', { reason: 'crashed', exitCode: 11 }); // while it loads
  await crashingRender;
});

test("replaces a page that has timed out and doesn't respond, but not one that is only busy", async () => {
  const late = expect(worker.render(REQUEST)).rejects.toThrow('timed out');
  const page = await startPage();
  const window = currentWindow();
  await vi.advanceTimersByTimeAsync(100_000);
  const other = worker.render(REQUEST);
  window.emit('unresponsive');
  window.emit('responsive');
  await vi.advanceTimersByTimeAsync(20_000);
  await late;
  expect(window.isDestroyed).toBe(false);
  window.emit('unresponsive');
  await vi.advanceTimersByTimeAsync(0);
  expect(window.isDestroyed).toBe(true);
  const next = await startPage();
  expect([next === page, requestsTo(next)]).toEqual([false, [expect.objectContaining({ request: REQUEST })]]);
  worker.handleResult({ id: requestsTo(next)[0]?.id ?? '', result: RESULT });
  expect(await other).toEqual(RESULT);

  // A late response shows that the page was only busy.
  const slow = expect(worker.render(REQUEST)).rejects.toThrow('timed out');
  await vi.advanceTimersByTimeAsync(120_000);
  await slow;
  worker.handleResult({ id: requestsTo(next)[1]?.id ?? '', result: RESULT });
  currentWindow().emit('unresponsive');
  expect(shell.windows()).toHaveLength(1);
});

test('opens another window after the page has reloaded', async () => {
  worker.ensureWindow();
  const page = await startPage();
  page.emit('navigated', { url: page.url, isSameDocument: true });
  expect(shell.windows()).toHaveLength(1);
  page.emit('navigated', { url: page.url, isSameDocument: false });
  expect(shell.windows()).toEqual([]);
});

test.each([
  ['glimbra-app://renderer/index.html?a=1#b', 'glimbra-app://renderer/export-worker/index.html'],
  ['http://127.0.0.1:3000/desktop?a=1#b', 'http://127.0.0.1:3000/desktop/export-worker'],
])("finds the worker's page next to %s", (url, expected) => {
  expect(new DesktopExportWorker(shell, () => url).getExportWorkerUrl()).toBe(expected);
});

test('opens no window before the URL of the pages is known', async () => {
  worker = new DesktopExportWorker(shell, () => null);
  await expect(worker.render(REQUEST)).rejects.toThrow('Desktop renderer URL is not ready');
  expect(shell.windows()).toEqual([]);
});

test.each([
  ['500', 10_000],
  ['30000', 30_000],
  ['-1', 120_000],
  ['soon', 120_000],
])('reads an idle time of %j as %i ms', async (setting, expected) => {
  vi.stubEnv('GLIMBRA_DESKTOP_EXPORT_WORKER_IDLE_MS', setting);
  vi.resetModules();
  expect((await import('./export-worker')).EXPORT_WORKER_IDLE_MS).toBe(expected);
  vi.unstubAllEnvs();
});
