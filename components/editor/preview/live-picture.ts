// Loads the picture that the live preview shows, and keeps it small enough to be drawn sixty times a second.
import { resolveDesktopDisplayImage } from '@/lib/images/desktop-images';
import { loadPicture } from '@/lib/utils/image/load-picture';

export interface LivePicture {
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

async function load(address: string): Promise<LivePicture | null> {
  const { url, objectUrl } = await resolveDesktopDisplayImage(address);
  try {
    return { url, objectUrl, element: await loadPicture(url, 'Failed to load image') };
  } catch {
    if (objectUrl) URL.revokeObjectURL(objectUrl);
    return null;
  }
}

/** The picture with at most `pixels` each way, decoded outside the page's thread; null when it is small enough. */
export async function shrinkPicture({ url, element }: LivePicture, pixels: number): Promise<LivePicture | null> {
  const { naturalWidth, naturalHeight } = element;
  const scale = pixels / Math.max(naturalWidth, naturalHeight);
  if (scale >= 1) return null;
  const file = await (await fetch(url)).blob();
  const bitmap = await createImageBitmap(file, {
    resizeWidth: Math.max(1, Math.round(naturalWidth * scale)),
    resizeHeight: Math.max(1, Math.round(naturalHeight * scale)),
    resizeQuality: 'high',
  });
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
  const objectUrl = URL.createObjectURL(await canvas.convertToBlob());
  const small = await loadPicture(objectUrl, 'Failed to load image');
  await small.decode();
  return { url: objectUrl, element: small, objectUrl };
}

export function releasePicture(picture: LivePicture | null): void {
  if (picture?.objectUrl) URL.revokeObjectURL(picture.objectUrl);
}
