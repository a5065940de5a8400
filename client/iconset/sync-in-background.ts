import { desktopCloudSyncManager } from '../sync/cloud-sync-manager';

/** Beside the work: what is changed here reaches the cloud when it can. */
export function syncInBackground(): void {
  desktopCloudSyncManager
    .startFullSync()
    .catch((error) => console.warn('[IconSet] The change waits for the next sync:', error));
}
