// Removes the background of an image on this device, without the service and without credits.
import type { BackgroundRemovalProvider } from '@/lib/background-removal/messages';
import { describeError } from '@/lib/utils/describe-error';
import { type BackgroundRemovalOptions, createCancellation, resolveBackgroundRemovalAssets } from './assets';
import { runBackgroundRemovalAttempt } from './attempt';
import { logBackgroundRemovalDiagnostic } from './diagnostics';

/** Resolves to a PNG of the same size with a clear background. Rejects with an "AbortError" when cancelled. */
export async function removeImageBackground(blob: Blob, options: BackgroundRemovalOptions = {}): Promise<Blob> {
  const { onProgress, signal } = options;
  const assets = await resolveBackgroundRemovalAssets(options);
  if (signal?.aborted) throw createCancellation();
  const providers: readonly BackgroundRemovalProvider[] = navigator.gpu ? ['webgpu', 'wasm'] : ['wasm'];
  let lastError: unknown;
  for (const [index, provider] of providers.entries()) {
    try {
      return await runBackgroundRemovalAttempt({ ...options, blob, assets, provider });
    } catch (error) {
      if (error instanceof DOMException && error.name === 'AbortError') throw error;
      lastError = error;
      const details = { error: describeError(error) };
      logBackgroundRemovalDiagnostic({ level: 'warn', event: 'provider_attempt_failed', provider, details });
    }
    const nextProvider = providers[index + 1];
    if (!nextProvider) break;
    onProgress?.({
      phase: 'processing',
      progress: 0,
      detail: `${provider} unavailable; retrying with ${nextProvider}`,
    });
    const details = { nextProvider };
    logBackgroundRemovalDiagnostic({ level: 'warn', event: 'provider_fallback', provider, details });
  }
  throw lastError instanceof Error ? lastError : new Error('Background removal failed');
}
