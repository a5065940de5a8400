import { desktopCloudSyncManager } from './cloud-sync-manager';

/** Beside the work: what was changed here reaches the cloud when it can. */
export function syncInBackground(): void {
  desktopCloudSyncManager
    .startFullSync()
    .catch((error) => console.warn('[DesktopSync] The change waits for the next sync:', error));
}
