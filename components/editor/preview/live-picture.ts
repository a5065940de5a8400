// Loads the picture that the live preview shows, and makes smaller copies of it: the page engine draws only few of the
// pixels of a picture that it shows much smaller than it is, and takes long over a large one.
import { loadRenderSource } from '@/lib/generator/load-image';
import { fetchFile } from '@/lib/utils/image/data-url';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { WorkerPool } from '@/lib/utils/worker-pool';

export interface LivePicture {
  /** Of the image that it shows; copies have that of their original. */
  readonly address: string;
  readonly url: string;
  readonly element: HTMLImageElement;
  /** To be released with the picture. */
  readonly objectUrl: string | null;
}

const RETRY_DELAYS = [500, 1000, 2000];

/** Tries four times; `onFailure` hears of each failure. */
export async function loadWithRetries(
  address: string,
  signal: AbortSignal,
  onFailure: () => void,
): Promise<LivePicture | null> {
  for (const delay of [...RETRY_DELAYS, null]) {
    const picture = await load(address);
    if (picture && !signal.aborted) return picture;
    releasePicture(picture);
    if (!signal.aborted) onFailure();
    if (!signal.aborted && delay !== null) await new Promise((resolve) => setTimeout(resolve, delay));
    if (signal.aborted) return null;
  }
  return null;
}

/** From where renders have it, so that both show the same. */
async function load(address: string): Promise<LivePicture | null> {
  try {
    const url = await loadRenderSource(address);
    return { address, url, objectUrl: null, element: await loadPicture(url, 'Failed to load image') };
  } catch {
    return null;
  }
}

const pool = new WorkerPool<Blob>(() => new Worker(new URL('./copies.worker.ts', import.meta.url), { type: 'module' }));

/** Smaller copies, the largest first. */
export async function copyPicture({ address, url }: LivePicture, signal: AbortSignal): Promise<LivePicture[]> {
  const files = await pool.run<readonly Blob[]>(await fetchFile(url), signal);
  return Promise.all(files.map((file) => showFile(file, address)));
}

async function showFile(file: Blob, address: string): Promise<LivePicture> {
  const objectUrl = URL.createObjectURL(file);
  const element = await loadPicture(objectUrl, 'Failed to load image');
  await element.decode();
  return { address, url: objectUrl, element, objectUrl };
}

export function measureSide({ naturalWidth, naturalHeight }: HTMLImageElement): number {
  return Math.max(naturalWidth, naturalHeight);
}

export function releasePicture(picture: LivePicture | null): void {
  if (picture?.objectUrl) URL.revokeObjectURL(picture.objectUrl);
}
