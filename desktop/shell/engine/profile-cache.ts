import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const MARK = 'glimbra-images-checked-3';

/**
 * Deletes the browser's cache, once. Earlier versions gave every image to the page, and the browser caches images for a
 * year, including SVGs that hang a page and huge photos used as thumbnails. Call it only while the browser isn't
 * running.
 */
export function clearOldImageCache(profileFolder: string): void {
  const mark = join(profileFolder, MARK);
  if (existsSync(mark)) return;
  rmSync(join(profileFolder, 'Default/Cache'), { recursive: true, force: true });
  mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
  writeFileSync(mark, '');
}
