// Loads the picture for the live preview and makes smaller copies of it: Chromium skips pixels when it shows a picture
// much smaller than it is, and is slow to draw a large one.
import { loadRenderSource } from '@/lib/generator/load-image';
import { fetchFile } from '@/lib/utils/image/data-url';
import { isDrawing } from '@/lib/utils/image/drawing-frame';
import { readImageRefusal } from '@/lib/utils/image/image-refusal';
import { loadPicture, toPicture } from '@/lib/utils/image/load-picture';
import { WorkerPool } from '@/lib/utils/worker-pool';

export interface LivePicture {
  /** The URL of the original image, even for copies. */
  readonly address: string;
  /** An object URL, to be released with the picture. */
  readonly url: string;
  readonly file: Blob;
  readonly element: HTMLImageElement;
  /** Set for SVGs, which can be rendered at a larger size. */
  readonly isDrawn: boolean;
}

const RETRY_DELAYS = [500, 1000, 2000];

/**
 * Tries up to four times, but gives up at once when the image can't be drawn at all. Calls `onFailure` after each
 * failure. The longer side of an SVG gets `side` pixels.
 */
export async function loadWithRetries(
  address: string,
  side: number,
  signal: AbortSignal,
  onFailure: () => void,
): Promise<LivePicture | null> {
  for (const delay of [...RETRY_DELAYS, null]) {
    const picture = await load(address, side).catch(readImageRefusal);
    if (picture && 'url' in picture) {
      if (!signal.aborted) return picture;
      releasePicture(picture);
    }
    if (!signal.aborted) onFailure();
    if (picture) return null;
    if (!signal.aborted && delay !== null) await new Promise((resolve) => setTimeout(resolve, delay));
    if (signal.aborted) return null;
  }
  return null;
}

/** Loads the same source as renders do, so that both look the same. */
async function load(address: string, side: number): Promise<LivePicture> {
  const file = await fetchFile(await loadRenderSource(address));
  return showFile(await toPicture(file, side), address, isDrawing(file));
}

const pool = new WorkerPool<Blob>(() => new Worker(new URL('./copies.worker.ts', import.meta.url), { type: 'module' }));

/** Returns smaller copies, the largest first. */
export async function copyPicture(
  { address, file, isDrawn }: LivePicture,
  signal: AbortSignal,
): Promise<LivePicture[]> {
  const copies = await pool.run<readonly Blob[]>(file, signal);
  return Promise.all(
    copies.map(async (copy) => {
      const picture = await showFile(copy, address, isDrawn);
      await picture.element.decode();
      return picture;
    }),
  );
}

async function showFile(file: Blob, address: string, isDrawn: boolean): Promise<LivePicture> {
  const element = await loadPicture(file, 'Failed to load image');
  return { address, url: element.src, file, element, isDrawn };
}

export function measureSide({ naturalWidth, naturalHeight }: HTMLImageElement): number {
  return Math.max(naturalWidth, naturalHeight);
}

export const releasePicture = ({ url }: LivePicture): void => URL.revokeObjectURL(url);
