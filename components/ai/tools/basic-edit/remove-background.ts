import { removeImageBackground } from '@/client/background-removal/remove-image-background';
import type { BackgroundRemovalProgress } from '@/lib/background-removal/messages';
import { NO_ADJUSTMENTS } from '@/lib/image-tools/adjustments';
import { readPicture, writePng } from '@/lib/image-tools/strip-canvas';
import type { StripImage } from '@/lib/image-tools/strip-image';

/** The image without its background, in its own colours. */
export async function removeBackgroundInDialog(
  image: StripImage,
  signal: AbortSignal,
  onProgress: (progress: BackgroundRemovalProgress) => void,
): Promise<StripImage> {
  const report = joinPhases(onProgress);
  report({ phase: 'downloading', progress: 0, detail: 'Initializing...' });
  const file = await writePng(image, NO_ADJUSTMENTS);
  const cutout = await removeImageBackground(file, { signal, onProgress: report });
  signal.throwIfAborted();
  report({ phase: 'processing', progress: 100, detail: 'Finalizing...' });
  try {
    return await readPicture(cutout, signal);
  } catch (error) {
    signal.throwIfAborted();
    throw new Error('Failed to load result', { cause: error });
  }
}

/**
 * Each phase counts to 100 by itself, some more than once. For the user it is one way: loading is its first half, the
 * work its second, and it never leads back.
 */
export function joinPhases(onProgress: (progress: BackgroundRemovalProgress) => void) {
  let reached = 0;
  return ({ phase, progress, detail }: BackgroundRemovalProgress) => {
    reached = Math.max(reached, Math.round(phase === 'downloading' ? progress / 2 : 50 + progress / 2));
    onProgress({ phase, progress: reached, detail });
  };
}
