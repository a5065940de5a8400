// The user's images, as records name them: `glimbra-local://material/<id>`.
import { readFile } from 'node:fs/promises';
import { detectImageFormat, imageFormatMimeType } from '@/lib/utils/image/image-format';
import { isHarmful } from '../image-import/image-gate';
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
  url: URL,
  store: MaterialStore,
  thumbnails: MaterialThumbnails,
): Promise<Response> {
  const id = decodePath(url.pathname)?.replace(/^\//, '');
  const path = findAsset(store, id);
  if (path === null) return notFound();
  // Meanwhile the image may be deleted, or the account change.
  const isGone = () => findAsset(store, id) !== path;
  const form = url.searchParams.get('form') === 'webp' ? 'webp' : 'png';
  const thumbnail = url.searchParams.get('thumb') === '1' ? await thumbnails.getMaterialThumbnail(path, form) : null;
  const bytes =
    thumbnail ??
    (await readFile(path).catch((error: unknown) => {
      if (isGone()) return null;
      throw error;
    }));
  // Whatever once came in, and whatever the service sent: no page may hang itself over it.
  if (!bytes || (!thumbnail && (await isHarmful(path, bytes))) || isGone()) return notFound();
  return new Response(bytes, {
    headers: {
      'Content-Type': thumbnail ? `image/${form}` : describeImageType(bytes, path),
      'Cache-Control': LONG_LIVED_CACHE_CONTROL,
      'Content-Security-Policy': DOCUMENT_POLICY,
    },
  });
}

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
