// Says beside the images whose they are. Otherwise only the database knows, and an image that it has lost must come back to
// its owners, and to nobody else.
import { appendFileSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { StorageNamespace } from '@/desktop/shared/status';
import { nameOfAsset } from './asset-files';
import type { Connection } from './database';

const getPath = (folder: string) => `${folder}-owners`;
const toLine = (name: string, owner: string) => `${name} ${owner}\n`;

/** Before an image gets its record. No import fails for it: the next start makes up for what is missing. */
export function noteOwner(folder: string, assetPath: string, owner: StorageNamespace): void {
  try {
    appendFileSync(getPath(folder), toLine(basename(assetPath), owner), { mode: 0o600 });
  } catch (error) {
    console.warn('[DesktopStore] The owner of an image was not noted:', error);
  }
}

/** By the name of the file. */
export function readOwners(folder: string): ReadonlyMap<string, ReadonlySet<string>> {
  const owners = new Map<string, Set<string>>();
  if (!existsSync(getPath(folder))) return owners;
  for (const line of readFileSync(getPath(folder), 'utf8').split('\n')) {
    const [, name, owner] = /^(\S+) (.+)$/.exec(line) ?? [];
    if (name && owner) owners.set(name, (owners.get(name) ?? new Set()).add(owner));
  }
  return owners;
}

/** As the database has them: deleted images have none any longer. */
export function renewOwners(db: Connection, folder: string): void {
  const select = db.prepare<[], [path: string, owner: string]>('SELECT DISTINCT asset_path, namespace FROM materials');
  const lines = Array.from(select.raw().iterate(), ([path, owner]) => toLine(nameOfAsset(path), owner));
  const draft = `${getPath(folder)}.new`;
  try {
    writeFileSync(draft, lines.join(''), { mode: 0o600 });
    renameSync(draft, getPath(folder));
  } finally {
    rmSync(draft, { force: true }); // on a full disk it would take the last room
  }
}
