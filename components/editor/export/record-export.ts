/** Remembers an export, so that the user can come back to it: on this device, then in the cloud account. */

import type { AccountScope } from '@/client/account/account-scope';
import { linkUploadedHistory, saveCloudHistoryEntry } from '@/client/history/cloud-history-entry';
import { canSyncToCloud } from '@/client/materials/cloud-access';
import { resolveCloudImageIds } from '@/client/materials/cloud-images';
import { desktopCloudSyncManager } from '@/client/sync/cloud-sync-manager';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import type { StorageNamespace } from '@/desktop/shared/status';
import { mayCopyToCloud } from '@/lib/preferences/server-preferences';
import { createUniqueId } from '@/lib/utils/random-token';
import type { ExportRecord } from './remember-in-page';

/**
 * Resolves when this device remembers it: the files are written, and whatever the cloud says, the export is done.
 * `account` is the one for which it began.
 */
export async function recordExportHistory(
  bridge: DesktopBridge | null,
  record: ExportRecord,
  account: AccountScope,
): Promise<void> {
  const { displayName, snapshot, previewImage } = record;
  const exportId = createUniqueId();
  // The host keeps it for whoever is signed in: a guest who signed in meanwhile, but nobody after somebody else.
  if (account.userId !== null && !account.isCurrent()) return;
  if (bridge) {
    const entry = await bridge.history.create(displayName, snapshot, exportId, previewImage);
    if (canSyncToCloud()) void recordInCloud({ ...record, exportId }, entry.namespace, { bridge, entry });
    return;
  }
  if (!account.isCurrent()) return;
  const { rememberInPage } = await import('./remember-in-page');
  await rememberInPage(record, exportId, account.userId);
  if (!account.isCurrent() || !canSyncToCloud()) return;
  void recordInCloud({ ...record, exportId }, account.expectedNamespace, null);
}

/** The entry on this device, which is to bear the id of the cloud's. */
interface LocalEntry {
  readonly bridge: DesktopBridge;
  readonly entry: DesktopHistoryEntry;
}

async function recordInCloud(
  upload: ExportRecord & { readonly exportId: string },
  expectedNamespace: StorageNamespace,
  local: LocalEntry | null,
): Promise<void> {
  try {
    if (!(await mayCopyToCloud(expectedNamespace))) return;
    const imageIds = await resolveCloudImageIds(upload.snapshot);
    if (!imageIds.sourceImageId && !imageIds.aiGeneratedImageId) {
      throw new Error('Desktop material was not synced to cloud');
    }
    const remoteId = await saveCloudHistoryEntry(upload, imageIds, expectedNamespace);
    const { exportId } = upload;
    if (local && remoteId) await linkUploadedHistory(local.bridge, local.entry, { remoteId, exportId });
  } catch (error) {
    console.error('Failed to save to cloud history:', error);
    // It sends what the cloud lacks, and tries again.
    const sync = local ? desktopCloudSyncManager.startFullSync() : sendLater(upload.exportId, expectedNamespace);
    sync.catch((reason) => console.warn('[DesktopSync] Failed to sync an export:', reason));
  }
}

const sendLater = async (exportId: string, account: StorageNamespace) =>
  (await import('@/client/page-db/pending-exports')).addPendingExport(exportId, account);
