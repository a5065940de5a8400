// Serves the user's images under the URLs that records contain: `glimbra-local://material/<id>`.
import { readFile } from 'node:fs/promises';
import type { Bytes } from '@/desktop/shared/data';
import { detectImageFormat, imageFormatMimeType } from '@/lib/utils/image/image-format';
import { describeFileType } from '../native-files/mime-types';
import type { DesktopStore } from '../store/desktop-store';
import { decodePath, LONG_LIVED_CACHE_CONTROL, notFound } from './responses';
import type { MaterialThumbnails } from './thumbnails';

/**
 * Takes effect when an image is opened as a page. An SVG could otherwise run scripts with the origin of our pages, or
 * load images from servers that would thereby learn of the user.
 */
const DOCUMENT_POLICY = "sandbox; default-src 'none'; img-src data:; style-src 'unsafe-inline'";

type MaterialStore = Pick<DesktopStore, 'getMaterialAssetPath'>;

export async function createMaterialResponse(
  { url: requestUrl, headers }: Request,
  store: MaterialStore,
  thumbnails: MaterialThumbnails,
): Promise<Response> {
  const url = new URL(requestUrl);
  const id = decodePath(url.pathname)?.replace(/^\//, '');
  const path = findAsset(store, id);
  if (path === null) return notFound();
  // The image may be deleted, or the account changed, while the response is prepared.
  const isGone = () => findAsset(store, id) !== path;
  const format = url.searchParams.get('form') === 'webp' ? 'webp' : 'png';
  const thumbnail =
    url.searchParams.get('thumb') === '1' ? await thumbnails.getMaterialThumbnail(path, format) : 'itself';
  if (isGone()) return notFound();
  if (thumbnail === 'none') return refuse(415);
  // Pages load only six files at once, so the request doesn't wait until the thumbnail has been drawn.
  if (thumbnail === 'later') return refuse(425);
  if (thumbnail !== 'itself') return createImageResponse(thumbnail, `image/${format}`, LONG_LIVED_CACHE_CONTROL);

  const bytes = await readFile(path).catch((error: unknown) => {
    if (isGone()) return null;
    throw error;
  });
  if (!bytes || isGone()) return notFound();
  const type = describeImageType(bytes, path);
  if (!isSvg(type)) return createImageResponse(bytes, type, LONG_LIVED_CACHE_CONTROL);
  // Drawing an SVG could hang the page, so only `fetch` gets it, for code that has it drawn elsewhere. Uncached: the
  // browser would otherwise reuse the response for image elements.
  return headers.get('sec-fetch-dest') === 'empty' ? createImageResponse(bytes, type, 'no-store') : notFound();
}

/** Not cached because a later request may succeed. */
const refuse = (status: number): Response => new Response(null, { status, headers: { 'Cache-Control': 'no-store' } });

const createImageResponse = (bytes: Bytes, type: string, cacheControl: string): Response =>
  new Response(bytes, {
    headers: { 'Content-Type': type, 'Cache-Control': cacheControl, 'Content-Security-Policy': DOCUMENT_POLICY },
  });

const isSvg = (mimeType: string): boolean => mimeType.startsWith('image/svg');

/** Detects the type from the content, or else from the file name. */
function describeImageType(bytes: Uint8Array, path: string): string {
  const format = detectImageFormat(bytes);
  return format === 'unknown' ? describeFileType(path) : imageFormatMimeType(format);
}

function findAsset(store: MaterialStore, id: string | undefined): string | null {
  try {
    return id ? store.getMaterialAssetPath(id) : null;
  } catch {
    return null; // a damaged record whose path leads out of the store
  }
}
