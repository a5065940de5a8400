// One attempt to remove a background, in a worker that lives as long as the attempt.
import type {
  BackgroundRemovalAssets,
  BackgroundRemovalProvider,
  BackgroundRemovalWorkerMessage,
  BackgroundRemovalWorkerRequest,
} from '@/lib/background-removal/messages';
import { type BackgroundRemovalOptions, createCancellation } from './assets';
import { logBackgroundRemovalDiagnostic } from './diagnostics';

/** How long a worker may be silent, in milliseconds. */
export const BACKGROUND_REMOVAL_STALL_TIMEOUTS: Readonly<Record<BackgroundRemovalProvider, number>> = {
  webgpu: 60_000,
  wasm: 180_000,
};

export class BackgroundRemovalProviderTimeoutError extends Error {
  override readonly name = 'BackgroundRemovalProviderTimeoutError';

  constructor(
    readonly provider: BackgroundRemovalProvider,
    readonly stage: string,
    readonly timeoutMs: number,
  ) {
    super(`${provider} background removal stalled during ${stage} for ${timeoutMs}ms`);
  }
}

export interface BackgroundRemovalAttempt extends BackgroundRemovalOptions {
  readonly blob: Blob;
  readonly assets: BackgroundRemovalAssets;
  readonly provider: BackgroundRemovalProvider;
}

export async function runBackgroundRemovalAttempt(attempt: BackgroundRemovalAttempt): Promise<Blob> {
  const { blob, assets, provider, onProgress, signal } = attempt;
  // Must be a single expression, or the bundler doesn't detect the worker.
  const worker = new Worker(new URL('../../lib/background-removal/background-removal.worker.ts', import.meta.url), {
    type: 'module',
  });
  const { promise, resolve, reject } = Promise.withResolvers<Blob>();
  const stallTimer = new StallTimer(provider, reject);

  const handleMessage = (message: BackgroundRemovalWorkerMessage) => {
    switch (message.type) {
      case 'progress': {
        const { phase, progress, detail } = message;
        stallTimer.restart(`${phase}:${detail}`);
        return onProgress?.({ phase, progress, detail });
      }
      case 'diagnostic': {
        const { stage, event } = message.diagnostic;
        stallTimer.restart(stage ? `${stage}:${event}` : event);
        return logBackgroundRemovalDiagnostic(message.diagnostic);
      }
      case 'complete':
        return resolve(message.blob);
      case 'error':
        return reject(new Error(message.message));
    }
  };
  const onMessage = ({ data }: MessageEvent<BackgroundRemovalWorkerMessage>) => {
    try {
      handleMessage(data);
    } catch (error) {
      reject(error);
    }
  };
  const fail = ({ message }: ErrorEvent) => reject(new Error(message || 'Background removal worker failed'));

  const controller = new AbortController();
  worker.addEventListener('message', onMessage, { signal: controller.signal });
  worker.addEventListener('error', fail, { signal: controller.signal });
  signal?.addEventListener('abort', () => reject(createCancellation()), { signal: controller.signal });
  try {
    if (signal?.aborted) throw createCancellation();
    logBackgroundRemovalDiagnostic({ level: 'info', event: 'provider_attempt_started', provider });
    stallTimer.restart('worker_start');
    worker.postMessage({ type: 'process', blob, assets, provider } satisfies BackgroundRemovalWorkerRequest);
    return await promise;
  } finally {
    stallTimer.stop();
    controller.abort();
    worker.terminate();
  }
}

/** Fails the attempt when its worker sends no message for too long, and reports the last stage. */
class StallTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly provider: BackgroundRemovalProvider,
    private readonly onStall: (error: Error) => void,
  ) {}

  restart(stage: string): void {
    this.stop();
    const { provider } = this;
    const timeoutMs = BACKGROUND_REMOVAL_STALL_TIMEOUTS[provider];
    this.timer = setTimeout(() => {
      const details = { timeoutMs };
      logBackgroundRemovalDiagnostic({ level: 'error', event: 'provider_stalled', provider, stage, details });
      this.onStall(new BackgroundRemovalProviderTimeoutError(provider, stage, timeoutMs));
    }, timeoutMs);
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}
