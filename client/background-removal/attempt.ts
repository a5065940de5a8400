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
  const silence = new SilenceLimit(provider, reject);

  const hear = (message: BackgroundRemovalWorkerMessage) => {
    switch (message.type) {
      case 'progress': {
        const { phase, progress, detail } = message;
        silence.restart(`${phase}:${detail}`);
        return onProgress?.({ phase, progress, detail });
      }
      case 'diagnostic': {
        const { stage, event } = message.diagnostic;
        silence.restart(stage ? `${stage}:${event}` : event);
        return logBackgroundRemovalDiagnostic(message.diagnostic);
      }
      case 'complete':
        return resolve(message.blob);
      case 'error':
        return reject(new Error(message.message));
    }
  };
  const hearSafely = ({ data }: MessageEvent<BackgroundRemovalWorkerMessage>) => {
    try {
      hear(data);
    } catch (error) {
      reject(error);
    }
  };
  const fail = ({ message }: ErrorEvent) => reject(new Error(message || 'Background removal worker failed'));

  const end = new AbortController();
  worker.addEventListener('message', hearSafely, { signal: end.signal });
  worker.addEventListener('error', fail, { signal: end.signal });
  signal?.addEventListener('abort', () => reject(createCancellation()), { signal: end.signal });
  try {
    if (signal?.aborted) throw createCancellation();
    logBackgroundRemovalDiagnostic({ level: 'info', event: 'provider_attempt_started', provider });
    silence.restart('worker_start');
    worker.postMessage({ type: 'process', blob, assets, provider } satisfies BackgroundRemovalWorkerRequest);
    return await promise;
  } finally {
    silence.stop();
    end.abort();
    worker.terminate();
  }
}

/** Fails the attempt when its worker sends no message for too long, and reports the last stage. */
class SilenceLimit {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly provider: BackgroundRemovalProvider,
    private readonly giveUp: (error: Error) => void,
  ) {}

  restart(stage: string): void {
    this.stop();
    const { provider } = this;
    const timeoutMs = BACKGROUND_REMOVAL_STALL_TIMEOUTS[provider];
    this.timer = setTimeout(() => {
      const details = { timeoutMs };
      logBackgroundRemovalDiagnostic({ level: 'error', event: 'provider_stalled', provider, stage, details });
      this.giveUp(new BackgroundRemovalProviderTimeoutError(provider, stage, timeoutMs));
    }, timeoutMs);
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}
