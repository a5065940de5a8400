// What the cloud sync, which runs in the page, reads and stores in the host.
import type { StorageNamespace } from '@/desktop/shared/status';
import type { HostBridge } from '../bridge-handlers';
import { assertExpectedNamespace } from '../store/account';
import { assertBytes, assertRecord } from './assertions';
import type { DesktopIpcOptions } from './options';

export function registerSyncHandlers(bridge: HostBridge, { store }: DesktopIpcOptions): void {
  /** The account may have changed since the page started its work. */
  const assertSyncNamespace = (expected: StorageNamespace | undefined) =>
    assertExpectedNamespace(expected, store.getActiveNamespace());

  bridge.handle('desktop:sync:get-state', () => store.getSyncState());
  bridge.handle('desktop:sync:set-state', (state) => {
    assertRecord(state);
    return store.setSyncState(state);
  });
  bridge.handle('desktop:sync:reset-state', () => {
    store.resetSyncState();
    return { reset: true };
  });
  bridge.handle('desktop:sync:list-history-to-upload', () => store.listHistoryToUpload());
  bridge.handle('desktop:sync:list-history-names', () => store.listHistoryNames());
  bridge.handle('desktop:sync:import-remote-material', (request) => {
    assertBytes(request.data);
    assertSyncNamespace(request.expectedNamespace);
    return store.importRemoteMaterial(request);
  });
  bridge.handle('desktop:sync:update-remote-material-metadata', (request) => {
    assertSyncNamespace(request.expectedNamespace);
    return store.updateRemoteMaterialMetadata(request);
  });
  bridge.handle('desktop:sync:update-remote-materials', (requests) => store.updateRemoteMaterials(requests));
  bridge.handle('desktop:sync:mark-material-refused', ({ id, reason }) => store.markMaterialRefused(id, reason));
  bridge.handle('desktop:sync:get-material-by-remote-id', ({ remoteId }) => store.getMaterialByRemoteId(remoteId));
  bridge.handle('desktop:sync:is-remote-deleted', ({ kind, remoteId }) => store.isRemoteDeleted(kind, remoteId));
  bridge.handle('desktop:sync:create-remote-history', (request) => {
    assertSyncNamespace(request.expectedNamespace);
    return store.createRemoteHistory(request);
  });
  bridge.handle('desktop:sync:record-job', (request) => store.recordSyncJob(request));
  bridge.handle('desktop:sync:list-jobs', ({ status, limit }) => store.listSyncJobs(status, limit));
  bridge.handle('desktop:sync:mark-job-failed', ({ id, payload }) => store.markSyncJobFailed(id, payload));
  bridge.handle('desktop:sync:delete-job', ({ id, expectedNamespace, expectedPayload }) => {
    assertSyncNamespace(expectedNamespace);
    return { deleted: store.deleteSyncJob(id, undefined, expectedPayload) };
  });
  bridge.handle('desktop:sync:clear-jobs', () => {
    store.clearSyncJobs();
    return { cleared: true };
  });
}
