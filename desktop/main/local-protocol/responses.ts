import { basename, dirname, extname } from 'node:path';

/** For files whose URL changes with their content. */
export const LONG_LIVED_CACHE_CONTROL = 'private, max-age=31536000, immutable';

/** Pages, and the engines in the folder `wasm`, keep their URL across versions, so they must be revalidated. */
export const getCacheControl = (filePath: string): string =>
  ['.html', '.txt'].includes(extname(filePath).toLowerCase()) || basename(dirname(filePath)) === 'wasm'
    ? 'private, no-cache'
    : LONG_LIVED_CACHE_CONTROL;

export const notFound = (): Response => new Response('Not found', { status: 404 });

/** Returns null when the path has invalid percent-encoding. */
export function decodePath(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}
