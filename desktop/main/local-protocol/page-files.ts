// Serves the application's own pages from the build's output.
import { readFile } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { describeFileType } from '../native-files/mime-types';
import { pathInside } from '../native-files/paths';
import { decodePath, getCacheControl, notFound } from './responses';

const RENDERER_HOST = 'renderer';
/** The build's output folder for pages, inside the application's folder. */
const PAGES_FOLDER = '.desktop-renderer';

/** The built pages are in `applicationFolder` or in its parent. */
export async function createPageFileResponse(request: Request, applicationFolder: string): Promise<Response> {
  const url = new URL(request.url);
  if (url.hostname !== RENDERER_HOST) return notFound();
  // Pages request the data of other pages with this header or parameter.
  const isDataRequest = request.headers.get('rsc') === '1' || url.searchParams.has('_rsc');
  const candidates = resolveCandidateAssetPaths(applicationFolder, url, isDataRequest);
  if (!candidates) return new Response('Invalid path', { status: 400 });
  for (const path of candidates) {
    const bytes = await readFile(path).catch(() => null);
    if (!bytes) continue;
    const headers = { 'Content-Type': getPageFileType(path), 'Cache-Control': getCacheControl(path) };
    return new Response(bytes, { headers });
  }
  return notFound();
}

/** Returns the files that may be served for the URL, best match first. Null when its path can't be decoded. */
export function resolveCandidateAssetPaths(
  applicationFolder: string,
  url: URL,
  isDataRequest: boolean,
): string[] | null {
  const path = decodePath(url.pathname)?.replace(/^\//, '');
  if (path === undefined) return null;
  const candidates = new Set<string>();
  for (const root of [applicationFolder, dirname(applicationFolder)]) {
    const pages = join(root, PAGES_FOLDER);
    for (const name of namePageFiles(path, isDataRequest)) {
      if (pathInside(pages, name)) candidates.add(join(pages, name));
    }
    const publicFiles = join(root, 'public');
    const publicName = path || 'index.html';
    if (pathInside(publicFiles, publicName) !== null) candidates.add(join(publicFiles, publicName));
  }
  return [...candidates];
}

/** Each route is a folder that holds the page as `index.html` and its data as `index.txt`. */
function namePageFiles(path: string, isDataRequest: boolean): string[] {
  if (path === '') return ['index.html'];
  if (path.endsWith('/') || extname(path) === '') return [join(path, isDataRequest ? 'index.txt' : 'index.html')];
  if (path.endsWith('.txt')) return [path, join(path.slice(0, -'.txt'.length), 'index.txt')];
  return [path];
}

function getPageFileType(path: string): string {
  const isPageData = path.endsWith('.txt') && path.includes(PAGES_FOLDER);
  return isPageData ? 'text/x-component; charset=utf-8' : describeFileType(path);
}
