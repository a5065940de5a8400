import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord, numberOrUndefined } from '@/lib/utils/records';
import type { AccountScope } from '../account/account-scope';
import { type ListedCloudHistory, parseListedHistory } from './cloud-history-record';
import { desktopHistoryToRecord } from './desktop-history-record';
import type { HistoryGenerationRecord } from './history-record';

const LOCAL_PAGE_LENGTH = 500;
const CLOUD_PAGE_LENGTH = 100;

/** Loads all exports on the desktop because those that were never uploaded are listed nowhere else. */
export async function loadLocalHistory(scope: AccountScope): Promise<readonly HistoryGenerationRecord[]> {
  const bridge = getDesktopBridge();
  if (!bridge) return (await import('./page-history')).loadPageHistory(scope);
  const entries = await readStoredHistory(bridge);
  return entries.filter(({ namespace }) => namespace === scope.expectedNamespace).map(desktopHistoryToRecord);
}

/** The host returns one page at a time. A new export shifts the others, so that some are returned twice. */
async function readStoredHistory({ history }: DesktopBridge): Promise<readonly DesktopHistoryEntry[]> {
  const entries = new Map<string, DesktopHistoryEntry>();
  for (let offset = 0; ; offset += LOCAL_PAGE_LENGTH) {
    const page = await history.list(LOCAL_PAGE_LENGTH, offset);
    for (const entry of page) entries.set(entry.id, entry);
    if (page.length < LOCAL_PAGE_LENGTH) return [...entries.values()];
  }
}

/** Leaves out exports deleted on this device, because the cloud may still list them. */
export async function loadCloudHistory({ expectedNamespace }: AccountScope): Promise<readonly ListedCloudHistory[]> {
  if (expectedNamespace === 'guest') return [];
  const entries = await readCloudHistory(expectedNamespace);
  const bridge = getDesktopBridge();
  if (!bridge) return entries;
  const areDeleted = await Promise.all(entries.map((entry) => isDeletedHere(bridge, entry)));
  return entries.filter((_, index) => !areDeleted[index]);
}

/** Loads all pages. An export added by another device shifts the others, so that some are returned twice. */
async function readCloudHistory(expectedNamespace: StorageNamespace): Promise<readonly ListedCloudHistory[]> {
  const entries = new Map<string, ListedCloudHistory>();
  let [offset, total, previousSize] = [0, 1, -1];
  while (offset < total && entries.size > previousSize) {
    previousSize = entries.size;
    const path = `/api/history?limit=${CLOUD_PAGE_LENGTH}&offset=${offset}`;
    const response = await universalFetch(path, { expectedNamespace });
    if (!response.ok) throw new Error((await response.text()) || `HTTP ${response.status}`);
    const body: unknown = await response.json();
    const page: readonly unknown[] = isRecord(body) && Array.isArray(body.generations) ? body.generations : [];
    for (const entry of page.map(parseListedHistory)) if (entry) entries.set(entry.id, entry);
    offset += page.length;
    total = (isRecord(body) && numberOrUndefined(body.total)) || Number.POSITIVE_INFINITY;
  }
  return [...entries.values()];
}

/** Deleting an image also deletes the exports made from it. */
async function isDeletedHere({ sync }: DesktopBridge, entry: ListedCloudHistory): Promise<boolean> {
  const { id, exportId, sourceImageId, aiGeneratedImageId } = entry;
  const results = await Promise.all([
    sync.isRemoteDeleted('history-delete', id),
    exportId !== null && sync.isRemoteDeleted('history-delete', exportId),
    sourceImageId !== null && sync.isRemoteDeleted('material-delete', sourceImageId),
    aiGeneratedImageId !== null && sync.isRemoteDeleted('material-delete', aiGeneratedImageId),
  ]);
  return results.includes(true);
}
