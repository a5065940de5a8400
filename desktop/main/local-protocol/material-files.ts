// The user's images, as records name them: `glimbra-local://material/<id>`.
import { readFile } from 'node:fs/promises';
import type { Bytes } from '@/desktop/shared/data';
import { detectImageFormat, imageFormatMimeType } from '@/lib/utils/image/image-format';
import { describeFileType } from '../native-files/mime-types';
import type { DesktopStore } from '../store/desktop-store';
import { decodePath, LONG_LIVED_CACHE_CONTROL, notFound } from './responses';
import type { MaterialThumbnails } from './thumbnails';

/**
 * Pages show it as an image. Opened as a page it would have their origin; an SVG may hold scripts, and name pictures
 * whose servers would then hear who looks at it.
 */
const DOCUMENT_POLICY = "sandbox; default-src 'none'; img-src data:; style-src 'unsafe-inline'";

type MaterialStore = Pick<DesktopStore, 'getMaterialAssetPath'>;

export async function createMaterialResponse(
  { url: address, headers }: Request,
  store: MaterialStore,
  thumbnails: MaterialThumbnails,
): Promise<Response> {
  const url = new URL(address);
  const id = decodePath(url.pathname)?.replace(/^\//, '');
  const path = findAsset(store, id);
  if (path === null) return notFound();
  // Meanwhile the image may be deleted, or the account change.
  const isGone = () => findAsset(store, id) !== path;
  const form = url.searchParams.get('form') === 'webp' ? 'webp' : 'png';
  const thumbnail =
    url.searchParams.get('thumb') === '1' ? await thumbnails.getMaterialThumbnail(path, form) : 'itself';
  if (isGone()) return notFound();
  if (thumbnail === 'none') return refuse(415);
  // Pages load only six files at once, so none waits until it has been drawn.
  if (thumbnail === 'later') return refuse(425);
  if (thumbnail !== 'itself') return createImageResponse(thumbnail, `image/${form}`, LONG_LIVED_CACHE_CONTROL);

  const bytes = await readFile(path).catch((error: unknown) => {
    if (isGone()) return null;
    throw error;
  });
  if (!bytes || isGone()) return notFound();
  const type = describeImageType(bytes, path);
  if (!isDrawing(type)) return createImageResponse(bytes, type, LONG_LIVED_CACHE_CONTROL);
  // No page may hang itself over a drawing: only its code gets one, to have it drawn elsewhere. What code has loaded, the
  // engine would also give to image elements.
  return headers.get('sec-fetch-dest') === 'empty' ? createImageResponse(bytes, type, 'no-store') : notFound();
}

/** The answer may be another one soon. */
const refuse = (status: number): Response => new Response(null, { status, headers: { 'Cache-Control': 'no-store' } });

const createImageResponse = (bytes: Bytes, type: string, cacheControl: string): Response =>
  new Response(bytes, {
    headers: { 'Content-Type': type, 'Cache-Control': cacheControl, 'Content-Security-Policy': DOCUMENT_POLICY },
  });

const isDrawing = (mimeType: string): boolean => mimeType.startsWith('image/svg');

/** By its name only when the bytes don't tell. */
function describeImageType(bytes: Uint8Array, path: string): string {
  const format = detectImageFormat(bytes);
  return format === 'unknown' ? describeFileType(path) : imageFormatMimeType(format);
}

function findAsset(store: MaterialStore, id: string | undefined): string | null {
  try {
    return id ? store.getMaterialAssetPath(id) : null;
  } catch {
    return null; // a damaged record that points elsewhere
  }
}
