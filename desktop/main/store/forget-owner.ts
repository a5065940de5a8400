// For an account that is gone: nobody could ever see again what it has left here.
import type { StorageNamespace } from '@/desktop/shared/status';
import type { AssetFiles } from './asset-files';
import { removeDeletedAssets } from './asset-upkeep';
import { atomically, type Connection } from './database';

const TABLES = ['materials', 'material_remote_refs', 'projects', 'history', 'sync_jobs', 'exports'] as const;

/** Images that others have, too, stay. */
export function forgetOwner(db: Connection, assets: AssetFiles, owner: StorageNamespace): void {
  atomically(db, () => {
    for (const table of TABLES) db.prepare(`DELETE FROM ${table} WHERE namespace = ?`).run(owner);
    // The keys of what each owner has one of end with their name.
    db.prepare('DELETE FROM settings WHERE substr(key, -length(@end)) = @end').run({ end: `:${owner}` });
  });
  removeDeletedAssets(db, assets);
  db.pragma('wal_checkpoint(TRUNCATE)'); // the journal still holds it
}
