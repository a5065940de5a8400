/** Adds an export to the history, on this device and then in the cloud account. */

import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import { linkUploadedHistory, saveCloudHistoryEntry } from '@/client/history/cloud-history-entry';
import { canSyncToCloud } from '@/client/materials/cloud-access';
import { resolveCloudImageIds } from '@/client/materials/cloud-images';
import { syncInBackground } from '@/client/sync/sync-in-background';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import { type StorageNamespace, toUserNamespace } from '@/desktop/shared/status';
import { isCloudCopyAllowed } from '@/lib/preferences/server-preferences';
import { createUniqueId } from '@/lib/utils/random-token';
import type { ExportRecord } from './remember-in-page';

/**
 * Resolves once the export is stored on this device, without waiting for the cloud. `account` is the one in which the
 * export started.
 */
export async function recordExportHistory(
  bridge: DesktopBridge | null,
  record: ExportRecord,
  account: AccountScope,
): Promise<void> {
  const { displayName, snapshot, previewImage } = record;
  const exportId = createUniqueId();
  // A guest's export goes to the user who has signed in since, but no user's export goes to another one.
  if (account.userId !== null && !account.isCurrent()) return;
  if (!bridge) return recordWithoutHost(record, exportId);
  const entry = await bridge.history.create(displayName, snapshot, exportId, previewImage);
  if (canSyncToCloud()) void recordInCloud({ ...record, exportId }, entry.namespace, { bridge, entry });
}

async function recordWithoutHost(record: ExportRecord, exportId: string): Promise<void> {
  const { userId, expectedNamespace, isCurrent } = captureAccount();
  const { rememberInPage } = await import('./remember-in-page');
  const isRemembered = await rememberInPage(record, exportId, userId);
  if (!userId || !isCurrent() || !canSyncToCloud()) return;
  if (isRemembered) void sendRemembered(exportId, userId);
  else void recordInCloud({ ...record, exportId }, expectedNamespace, null);
}

/** If the image is still being uploaded, the export is sent after it. */
async function sendRemembered(exportId: string, userId: string): Promise<void> {
  try {
    const { addPendingExport, sendPendingExport } = await import('@/client/page-db/pending-exports');
    await addPendingExport(exportId, toUserNamespace(userId));
    await sendPendingExport(exportId, userId);
  } catch (error) {
    console.error('Failed to save to cloud history:', error);
  }
}

/** The entry on this device, which gets the id of the cloud's entry. */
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
    if (!(await isCloudCopyAllowed(expectedNamespace))) return;
    const imageIds = await resolveCloudImageIds(upload.snapshot);
    if (!imageIds.sourceImageId && !imageIds.aiGeneratedImageId) {
      throw new Error('Desktop material was not synced to cloud');
    }
    const remoteId = await saveCloudHistoryEntry(upload, imageIds, expectedNamespace);
    const { exportId } = upload;
    if (local && remoteId) await linkUploadedHistory(local.bridge, local.entry, { remoteId, exportId });
  } catch (error) {
    console.error('Failed to save to cloud history:', error);
    if (!local) return;
    // The sync uploads what the cloud lacks, and retries.
    syncInBackground();
  }
}
