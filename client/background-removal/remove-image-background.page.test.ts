import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import type { DesktopModelStatus } from '@/desktop/shared/models';
import type {
  BackgroundRemovalProgress,
  BackgroundRemovalWorkerMessage,
  BackgroundRemovalWorkerRequest,
} from '@/lib/background-removal/messages';
import { BACKGROUND_REMOVAL_MODEL } from '@/lib/background-removal/model';
import { removeImageBackground } from './remove-image-background';

/** A fake worker, which sends only the messages that a test gives it. The real one has its own tests. */
class SilentWorker extends EventTarget {
  static started: SilentWorker[] = [];
  isRunning = true;
  request: BackgroundRemovalWorkerRequest | undefined;

  constructor() {
    super();
    SilentWorker.started.push(this);
  }

  postMessage(request: BackgroundRemovalWorkerRequest): void {
    this.request = request;
  }

  terminate(): void {
    this.isRunning = false;
  }

  send(message: BackgroundRemovalWorkerMessage): void {
    this.dispatchEvent(new MessageEvent('message', { data: message }));
  }
}

const READY: DesktopModelStatus = {
  modelId: 'snap',
  version: '0.1.0',
  state: 'ready',
  totalBytes: 140_279_407,
  cachedBytes: 140_279_407,
  error: null,
  files: BACKGROUND_REMOVAL_MODEL.files.map(({ id, name: fileName, bytes }) => {
    const url = `glimbra-local://model/snap/0.1.0/${fileName}`;
    return { id, fileName, bytes, cachedBytes: bytes, ready: true, url };
  }),
};

const image = new Blob(['picture']);
const result = new Blob(['result'], { type: 'image/png' });

let progress: BackgroundRemovalProgress[];
const onProgress = (step: BackgroundRemovalProgress) => void progress.push(step);

const setGraphicsCard = (isThere: boolean) =>
  Object.defineProperty(navigator, 'gpu', { configurable: true, value: isThere ? {} : undefined });

/** The worker of the given attempt, once it has its request. */
const findWorker = (count = 1) =>
  vi.waitFor(() => {
    const worker = SilentWorker.started[count - 1];
    if (!worker?.request) throw new Error('No request has come');
    return worker;
  });

beforeEach(() => {
  progress = [];
  SilentWorker.started = [];
  vi.stubGlobal('Worker', SilentWorker);
  setGraphicsCard(false);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  Reflect.deleteProperty(navigator, 'gpu');
});

describe('with a host', () => {
  test('downloads first, and then hands the local files to the worker', async () => {
    let finish = (_status: DesktopModelStatus) => {};
    const host = installFakeBridge({
      'models.ensure': () =>
        new Promise<DesktopModelStatus>((resolve) => {
          finish = resolve;
        }),
    });
    const removal = removeImageBackground(image, { onProgress });
    await vi.waitFor(() => expect(host.calls('models.ensure')).toEqual([['snap']]));
    const event = { version: '0.1.0', fileId: 'depth', fileName: 'a.onnx', fileDownloadedBytes: 1, fileBytes: 2 };
    host.send('models.onProgress', { ...event, modelId: 'snap', downloadedBytes: 1, totalBytes: 3 });
    host.send('models.onProgress', { ...event, modelId: 'other', downloadedBytes: 2, totalBytes: 3 });
    expect(progress).toEqual([{ phase: 'downloading', progress: 33, detail: 'a.onnx' }]);
    finish(READY);

    const worker = await findWorker();
    expect(host.listeners('models.onProgress')).toBe(0);
    const [depth] = BACKGROUND_REMOVAL_MODEL.files;
    expect(worker.request).toMatchObject({ type: 'process', provider: 'wasm', blob: image });
    expect(worker.request?.assets.model.depth).toEqual({
      id: 'depth',
      bytes: depth.bytes,
      sha256: depth.sha256,
      url: `${location.origin}/glimbra-local/model/snap/0.1.0/${depth.name}`,
    });
    worker.send({ type: 'progress', phase: 'processing', progress: 5, detail: 'Depth' });
    worker.send({ type: 'complete', blob: result });
    expect(await removal).toBe(result);
    expect(progress.at(-1)).toEqual({ phase: 'processing', progress: 5, detail: 'Depth' });
    expect(worker.isRunning).toBe(false);
    expect(host.calls('diagnostics.log')).toEqual([
      [
        {
          level: 'info',
          scope: 'background-removal',
          event: 'provider_attempt_started',
          details: { provider: 'wasm' },
        },
      ],
    ]);
  });

  test.each([
    [{ ...READY, state: 'partial', error: 'fetch failed' } as const, 'fetch failed'],
    [{ ...READY, state: 'missing' } as const, 'Background removal model is not ready'],
  ])('fails when the model is not ready', async (status, message) => {
    installFakeBridge({ 'models.ensure': status });
    await expect(removeImageBackground(image)).rejects.toThrow(message);
    expect(SilentWorker.started).toEqual([]);
  });

  test("doesn't wait for a cancelled download", async () => {
    const host = installFakeBridge({ 'models.ensure': () => new Promise<DesktopModelStatus>(() => {}) });
    const cancel = new AbortController();
    const removal = removeImageBackground(image, { signal: cancel.signal });
    await vi.waitFor(() => expect(host.calls('models.ensure')).toHaveLength(1));
    cancel.abort();
    await expect(removal).rejects.toMatchObject({
      name: 'AbortError',
      message: 'Background removal was cancelled',
    });
    expect(host.listeners('models.onProgress')).toBe(0);
  });
});

test('without a host the worker loads the files itself', async () => {
  const removal = removeImageBackground(image);
  const worker = await findWorker();
  expect(worker.request?.assets.model.matting.url).toMatch(
    /^https:\/\/[^/]+\/background-removal\/snap\/0\.1\.0\/snap_matting_0\.1\.0\.onnx$/,
  );
  worker.send({ type: 'complete', blob: result });
  await removal;
});

describe('an attempt', () => {
  test('on the GPU is followed by one on the CPU when it fails', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    setGraphicsCard(true);
    const removal = removeImageBackground(image, { onProgress });
    const first = await findWorker();
    expect(first.request?.provider).toBe('webgpu');
    first.send({ type: 'error', provider: 'webgpu', message: 'Lost the device' });
    const second = await findWorker(2);
    expect(first.isRunning).toBe(false);
    expect(second.request?.provider).toBe('wasm');
    const detail = 'webgpu unavailable; retrying with wasm';
    expect(progress).toEqual([{ phase: 'processing', progress: 0, detail }]);
    second.dispatchEvent(new ErrorEvent('error'));
    await expect(removal).rejects.toThrow('Background removal worker failed');
    expect(warn.mock.calls).toEqual([
      ['[BackgroundRemoval:provider_attempt_failed]', { provider: 'webgpu', error: 'Lost the device' }],
      ['[BackgroundRemoval:provider_fallback]', { provider: 'webgpu', nextProvider: 'wasm' }],
      ['[BackgroundRemoval:provider_attempt_failed]', { provider: 'wasm', error: 'Background removal worker failed' }],
    ]);
  });

  test('fails when its worker has sent no message for the time limit', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const error = vi.spyOn(console, 'error').mockReturnValue();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const removal = removeImageBackground(image);
    removal.catch(() => {});
    const worker = await vi.waitUntil(() => SilentWorker.started[0]);
    await vi.advanceTimersByTimeAsync(179_000);
    const diagnostic = { level: 'info', event: 'inference_started', provider: 'wasm', stage: 'depth' } as const;
    worker.send({ type: 'diagnostic', diagnostic });
    await vi.advanceTimersByTimeAsync(179_000);
    expect(worker.isRunning).toBe(true);
    await vi.advanceTimersByTimeAsync(1000);
    await expect(removal).rejects.toMatchObject({
      name: 'BackgroundRemovalProviderTimeoutError',
      message: 'wasm background removal stalled during depth:inference_started for 180000ms',
      provider: 'wasm',
      stage: 'depth:inference_started',
      timeoutMs: 180_000,
    });
    expect(worker.isRunning).toBe(false);
    expect(error).toHaveBeenCalledOnce();
  });

  test('fails when the progress callback throws', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const removal = removeImageBackground(image, {
      onProgress: () => {
        throw new Error('The dialog is gone');
      },
    });
    const worker = await findWorker();
    worker.send({ type: 'progress', phase: 'processing', progress: 5, detail: 'Depth' });
    await expect(removal).rejects.toThrow('The dialog is gone');
    expect(worker.isRunning).toBe(false);
  });

  test("isn't followed by another when it is cancelled", async () => {
    setGraphicsCard(true);
    const cancel = new AbortController();
    const removal = removeImageBackground(image, { signal: cancel.signal, onProgress });
    const worker = await findWorker();
    cancel.abort();
    await expect(removal).rejects.toMatchObject({ name: 'AbortError' });
    expect(worker.isRunning).toBe(false);
    expect(SilentWorker.started).toHaveLength(1);
    expect(progress).toEqual([]);
    await expect(removeImageBackground(image, { signal: cancel.signal })).rejects.toMatchObject({
      name: 'AbortError',
    });
  });
});
