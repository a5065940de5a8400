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
  const url = new URL('../../lib/background-removal/background-removal.worker.ts', import.meta.url);
  const worker = new Worker(url, { type: 'module' });
  const settled = new AbortController();
  const timeoutMs = BACKGROUND_REMOVAL_STALL_TIMEOUTS[provider];
  let stage = 'worker_start';
  let stallTimer: ReturnType<typeof setTimeout> | undefined;

  const result = new Promise<Blob>((resolve, reject) => {
    const armStallTimer = () => {
      clearTimeout(stallTimer);
      stallTimer = setTimeout(() => {
        const details = { timeoutMs };
        logBackgroundRemovalDiagnostic({ level: 'error', event: 'provider_stalled', provider, stage, details });
        reject(new BackgroundRemovalProviderTimeoutError(provider, stage, timeoutMs));
      }, timeoutMs);
    };
    const hear = (message: BackgroundRemovalWorkerMessage) => {
      switch (message.type) {
        case 'progress': {
          const { phase, progress, detail } = message;
          stage = `${phase}:${detail}`;
          armStallTimer();
          return onProgress?.({ phase, progress, detail });
        }
        case 'diagnostic': {
          const { diagnostic } = message;
          stage = diagnostic.stage ? `${diagnostic.stage}:${diagnostic.event}` : diagnostic.event;
          armStallTimer();
          return logBackgroundRemovalDiagnostic(diagnostic);
        }
        case 'complete':
          return resolve(message.blob);
        case 'error':
          return reject(new Error(message.message));
      }
    };
    const listening = { signal: settled.signal };
    const listen = ({ data }: MessageEvent<BackgroundRemovalWorkerMessage>) => {
      try {
        hear(data);
      } catch (error) {
        reject(error);
      }
    };
    worker.addEventListener('message', listen, listening);
    worker.addEventListener(
      'error',
      ({ message }) => reject(new Error(message || 'Background removal worker failed')),
      listening,
    );
    signal?.addEventListener('abort', () => reject(createCancellation()), listening);
    if (signal?.aborted) return reject(createCancellation());

    logBackgroundRemovalDiagnostic({ level: 'info', event: 'provider_attempt_started', provider });
    armStallTimer();
    worker.postMessage({ type: 'process', blob, assets, provider } satisfies BackgroundRemovalWorkerRequest);
  });
  return result.finally(() => {
    clearTimeout(stallTimer);
    settled.abort();
    worker.terminate();
  });
}
