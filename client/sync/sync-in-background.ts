import { desktopCloudSyncManager } from './cloud-sync-manager';

/** Starts a sync without waiting for it. If it fails, a later one sends the change. */
export function syncInBackground(): void {
  desktopCloudSyncManager
    .startFullSync()
    .catch((error) => console.warn('[DesktopSync] Failed to sync a change; the next sync will retry:', error));
}
