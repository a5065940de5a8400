// Loads the image for the live preview and makes smaller copies of it: Chromium skips pixels when it shows an image
// much smaller than it is, and is slow to draw a large one.
import { loadRenderSource } from '@/lib/generator/load-image';
import { fetchFile } from '@/lib/utils/image/data-url';
import { isSvg } from '@/lib/utils/image/draw-in-frame';
import { readImageRefusal } from '@/lib/utils/image/image-refusal';
import { loadImageElement, toRasterImage } from '@/lib/utils/image/prepare-image';
import { WorkerPool } from '@/lib/utils/worker-pool';

export interface LiveImage {
  /** The URL of the original image, even for copies. */
  readonly sourceUrl: string;
  /** An object URL, to be revoked with `releaseImage`. */
  readonly url: string;
  readonly file: Blob;
  readonly element: HTMLImageElement;
  /** Set for SVGs, which can be rendered at a larger size. */
  readonly isSvg: boolean;
}

const RETRY_DELAYS_MS = [500, 1000, 2000];

/**
 * Tries up to four times, but gives up at once when the image can't be rendered at all. Calls `onFailure` after each
 * failure. The longer side of an SVG gets `side` pixels.
 */
export async function loadWithRetries(
  sourceUrl: string,
  side: number,
  signal: AbortSignal,
  onFailure: () => void,
): Promise<LiveImage | null> {
  for (const delay of [...RETRY_DELAYS_MS, null]) {
    const image = await load(sourceUrl, side).catch(readImageRefusal);
    if (image && 'url' in image) {
      if (!signal.aborted) return image;
      releaseImage(image);
    }
    if (!signal.aborted) onFailure();
    if (image) return null;
    if (!signal.aborted && delay !== null) await new Promise((resolve) => setTimeout(resolve, delay));
    if (signal.aborted) return null;
  }
  return null;
}

/** Loads the same source as renders do, so that both look the same. */
async function load(sourceUrl: string, side: number): Promise<LiveImage> {
  const file = await fetchFile(await loadRenderSource(sourceUrl));
  return createLiveImage(await toRasterImage(file, side), sourceUrl, isSvg(file));
}

const pool = new WorkerPool<Blob>(() => new Worker(new URL('./copies.worker.ts', import.meta.url), { type: 'module' }));

/** Returns smaller copies, the largest first. */
export async function createSmallerCopies(
  { sourceUrl, file, isSvg }: LiveImage,
  signal: AbortSignal,
): Promise<LiveImage[]> {
  const copies = await pool.run<readonly Blob[]>(file, signal);
  return Promise.all(
    copies.map(async (copy) => {
      const image = await createLiveImage(copy, sourceUrl, isSvg);
      await image.element.decode();
      return image;
    }),
  );
}

async function createLiveImage(file: Blob, sourceUrl: string, isSvg: boolean): Promise<LiveImage> {
  const element = await loadImageElement(file, 'Failed to load image');
  return { sourceUrl, url: element.src, file, element, isSvg };
}

export function getLongerSide({ naturalWidth, naturalHeight }: HTMLImageElement): number {
  return Math.max(naturalWidth, naturalHeight);
}

export const releaseImage = ({ url }: LiveImage): void => URL.revokeObjectURL(url);
