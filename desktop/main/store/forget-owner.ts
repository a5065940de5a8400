// Deletes the records of an account that no longer exists: no user could ever open them again.
import type { StorageNamespace } from '@/desktop/shared/status';
import type { AssetFiles } from './asset-files';
import { removeDeletedAssets } from './asset-maintenance';
import { atomically, type Connection } from './database';

const TABLES = ['materials', 'material_remote_refs', 'projects', 'history', 'sync_jobs', 'exports'] as const;

/** Keeps image files that other owners also use. */
export function forgetOwner(db: Connection, assets: AssetFiles, owner: StorageNamespace): void {
  atomically(db, () => {
    for (const table of TABLES) db.prepare(`DELETE FROM ${table} WHERE namespace = ?`).run(owner);
    // Settings that exist once per owner have the owner at the end of their key.
    db.prepare('DELETE FROM settings WHERE substr(key, -length(@end)) = @end').run({ end: `:${owner}` });
  });
  removeDeletedAssets(db, assets);
  db.pragma('wal_checkpoint(TRUNCATE)'); // also deletes the data from the journal
}
