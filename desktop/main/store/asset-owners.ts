// Keeps a list of each image's owners beside the images. When the database has lost its records, the images can still
// be returned to their owners, and to no other user.
import { appendFileSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { StorageNamespace } from '@/desktop/shared/status';
import { getAssetFileName } from './asset-files';
import type { Connection } from './database';

const getPath = (folder: string) => `${folder}-owners`;
const toLine = (name: string, owner: string) => `${name} ${owner}\n`;

/**
 * Call this before an image gets its record. A failure doesn't stop the import because the next start renews the list.
 */
export function noteOwner(folder: string, assetPath: string, owner: StorageNamespace): void {
  try {
    appendFileSync(getPath(folder), toLine(basename(assetPath), owner), { mode: 0o600 });
  } catch (error) {
    console.warn('[DesktopStore] Failed to record the owner of an image:', error);
  }
}

/** Returns the owners by file name. */
export function readOwners(folder: string): ReadonlyMap<string, ReadonlySet<string>> {
  const owners = new Map<string, Set<string>>();
  if (!existsSync(getPath(folder))) return owners;
  for (const line of readFileSync(getPath(folder), 'utf8').split('\n')) {
    const [, name, owner] = /^(\S+) (.+)$/.exec(line) ?? [];
    if (name && owner) owners.set(name, (owners.get(name) ?? new Set()).add(owner));
  }
  return owners;
}

/** Rewrites the list from the database, which drops deleted images. */
export function renewOwners(db: Connection, folder: string): void {
  const select = db.prepare<[], [path: string, owner: string]>('SELECT DISTINCT asset_path, namespace FROM materials');
  const lines = Array.from(select.raw().iterate(), ([path, owner]) => toLine(getAssetFileName(path), owner));
  const tempPath = `${getPath(folder)}.new`;
  try {
    writeFileSync(tempPath, lines.join(''), { mode: 0o600 });
    renameSync(tempPath, getPath(folder));
  } finally {
    rmSync(tempPath, { force: true }); // a partial file would fill up a full disk
  }
}
