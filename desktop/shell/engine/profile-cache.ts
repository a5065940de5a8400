import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const MARK = 'glimbra-images-checked-3';

/**
 * Earlier versions gave every image to the page, and the browser keeps what it has loaded for a year: also drawings that
 * hang whoever shows them, and huge photos as thumbnails. So its cache begins anew, once. Call it while the browser
 * doesn't run.
 */
export function forgetUncheckedImages(profileFolder: string): void {
  const mark = join(profileFolder, MARK);
  if (existsSync(mark)) return;
  rmSync(join(profileFolder, 'Default/Cache'), { recursive: true, force: true });
  mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
  writeFileSync(mark, '');
}
