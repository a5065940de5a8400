/**
 * Records which whole sets each account has deleted. A sheet still being drawn would otherwise bring its set back once
 * it is finished. With a host, the host stores these marks and refuses such sheets itself.
 */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { DELETED_ICON_SET } from '@/desktop/shared/sync';
import { deleteDownload } from '../materials/delete-material';
import { getIconSetCollectionId, type IconSetSheet } from './sheets';

const KEY_PREFIX = 'glimbra:iconset-deleted:v1:';
/** Jobs take minutes, so only the latest marks are needed. */
const MAX_MARKS = 100;

export async function rememberDeletedSet(userId: string, collectionId: string): Promise<void> {
  const bridge = getDesktopBridge();
  if (!bridge) {
    const marks = [collectionId, ...readMarks(userId)].slice(0, MAX_MARKS);
    localStorage.setItem(KEY_PREFIX + userId, JSON.stringify(marks));
    return;
  }
  await bridge.sync.recordJob({
    kind: DELETED_ICON_SET,
    remoteId: collectionId,
    status: 'completed',
    payload: {},
    expectedNamespace: toUserNamespace(userId),
  });
}

export async function isSetDeleted(userId: string, collectionId: string): Promise<boolean> {
  const sync = getDesktopBridge()?.sync;
  return sync ? sync.isRemoteDeleted(DELETED_ICON_SET, collectionId) : readMarks(userId).includes(collectionId);
}

function readMarks(userId: string): readonly unknown[] {
  try {
    const marks: unknown = JSON.parse(localStorage.getItem(KEY_PREFIX + userId) ?? '[]');
    return Array.isArray(marks) ? marks : [];
  } catch {
    return [];
  }
}

/** Drops late sheets in pages without a host, and deletes them from the account. The next call retries failures. */
export async function dropLateSheets(sheets: readonly IconSetSheet[], userId: string): Promise<IconSetSheet[]> {
  const marks = readMarks(userId);
  const isLate = (sheet: IconSetSheet) => marks.includes(getIconSetCollectionId(sheet));
  for (const { id } of sheets.filter(isLate)) {
    await deleteSheetInCloud(id, userId).catch((error) =>
      console.warn('[IconSet] Failed to delete a late sheet of a deleted set:', error),
    );
  }
  return sheets.filter((sheet) => !isLate(sheet));
}

export async function deleteSheetInCloud(id: string, userId: string | null, signal?: AbortSignal): Promise<void> {
  const { ok, status } = await fetchJsonWithChecksum(`/api/ai/generate?id=${encodeURIComponent(id)}`, {
    method: 'DELETE',
    signal,
    expectedNamespace: toUserNamespace(userId),
  });
  // Another device may have deleted it already.
  if (!ok && status !== 404) throw new Error(`HTTP ${status}`);
  await deleteDownload(id, 'ai');
}
