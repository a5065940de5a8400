// Reads the file that `npm run package` writes beside the built application. A checkout has no such file, so it never
// updates itself.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { isRecord } from '@/lib/utils/records';

export interface Release {
  readonly version: string;
  /** The public key that verifies updates (Ed25519, base64url). */
  readonly updateKey: string;
}

/** The folder of the running version, when it is a packaged one. */
export const RELEASE_FOLDER = resolve(import.meta.dirname, '../..');

/** Null unless the folder holds a packaged version. */
export function readRelease(folder: string): Release | null {
  try {
    const release: unknown = JSON.parse(readFileSync(resolve(folder, 'release.json'), 'utf8'));
    if (!isRecord(release) || typeof release.version !== 'string' || typeof release.updateKey !== 'string') return null;
    return { version: release.version, updateKey: release.updateKey };
  } catch {
    return null;
  }
}

/** Read once: an update never changes the folder of a running version. */
export const RELEASE = readRelease(RELEASE_FOLDER);
