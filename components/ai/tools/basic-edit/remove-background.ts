import { removeImageBackground } from '@/client/background-removal/remove-image-background';
import type { BackgroundRemovalProgress } from '@/lib/background-removal/messages';
import { NO_ADJUSTMENTS } from '@/lib/image-tools/adjustments';
import { readStripImage, writePng } from '@/lib/image-tools/strip-canvas';
import type { StripImage } from '@/lib/image-tools/strip-image';

/** Removes the background of the image, which is returned without any adjustments. */
export async function removeBackgroundInDialog(
  image: StripImage,
  signal: AbortSignal,
  onProgress: (progress: BackgroundRemovalProgress) => void,
): Promise<StripImage> {
  const report = mergePhaseProgress(onProgress);
  report({ phase: 'downloading', progress: 0, detail: 'Initializing...' });
  const file = await writePng(image, NO_ADJUSTMENTS);
  const cutout = await removeImageBackground(file, { signal, onProgress: report });
  signal.throwIfAborted();
  report({ phase: 'processing', progress: 100, detail: 'Finalizing...' });
  try {
    return await readStripImage(cutout, signal);
  } catch (error) {
    signal.throwIfAborted();
    throw new Error('Failed to load result', { cause: error });
  }
}

/**
 * Merges the progress of both phases into one percentage that never goes back: loading is its first half, processing
 * its second. A phase may count to 100 more than once.
 */
export function mergePhaseProgress(onProgress: (progress: BackgroundRemovalProgress) => void) {
  let reached = 0;
  return ({ phase, progress, detail }: BackgroundRemovalProgress) => {
    reached = Math.max(reached, Math.round(phase === 'downloading' ? progress / 2 : 50 + progress / 2));
    onProgress({ phase, progress: reached, detail });
  };
}
