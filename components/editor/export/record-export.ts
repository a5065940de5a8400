/** Remembers an export, so that the user can come back to it: on this device, then in the cloud account. */

import type { AccountScope } from '@/client/account/account-scope';
import {
  type CloudHistoryUpload,
  describeCloudHistoryEntry,
  linkUploadedHistory,
} from '@/client/history/cloud-history-entry';
import { canSyncToCloud } from '@/client/materials/cloud-access';
import { type CloudImageIds, resolveCloudImageIds } from '@/client/materials/cloud-images';
import { desktopCloudSyncManager } from '@/client/sync/cloud-sync-manager';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import type { StorageNamespace } from '@/desktop/shared/status';
import { mayCopyToCloud } from '@/lib/preferences/server-preferences';
import { createUniqueId } from '@/lib/utils/random-token';
import { filledTextOrNull, isRecord } from '@/lib/utils/records';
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
  upload: CloudHistoryUpload,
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
    if (local) {
      desktopCloudSyncManager.startFullSync().catch((reason) => {
        console.warn('[DesktopSync] Failed to sync an export:', reason);
      });
    }
  }
}

/** Sends the entry to the cloud; its id there. */
async function saveCloudHistoryEntry(
  upload: CloudHistoryUpload,
  imageIds: CloudImageIds,
  expectedNamespace: StorageNamespace,
): Promise<string | null> {
  const response = await universalFetch('/api/history', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(describeCloudHistoryEntry(upload, imageIds)),
    expectedNamespace,
  });
  if (!response.ok) throw new Error(`Failed to save cloud history: HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const generation = isRecord(answer) && isRecord(answer.generation) ? answer.generation : {};
  return filledTextOrNull(generation.id);
}
