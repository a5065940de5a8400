import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { isRecord } from '@/lib/utils/records';
import type { AccountScope } from '../account/account-scope';
import { type ListedCloudHistory, parseListedHistory } from './cloud-history-record';
import { desktopHistoryToRecord } from './desktop-history-record';
import type { HistoryGenerationRecord } from './history-record';

const LOCAL_LIMIT = 500;

export async function loadLocalHistory(scope: AccountScope): Promise<readonly HistoryGenerationRecord[]> {
  const bridge = getDesktopBridge();
  if (!bridge) return (await import('./page-history')).loadPageHistory(scope);
  const entries = await bridge.history.list(LOCAL_LIMIT);
  return entries.filter(({ namespace }) => namespace === scope.expectedNamespace).map(desktopHistoryToRecord);
}

/** Without what was deleted here: the cloud may not know yet. */
export async function loadCloudHistory({ expectedNamespace }: AccountScope): Promise<readonly ListedCloudHistory[]> {
  if (expectedNamespace === 'guest') return [];
  const response = await universalFetch('/api/history?limit=50', { expectedNamespace });
  if (!response.ok) throw new Error((await response.text()) || `HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const list: readonly unknown[] = isRecord(answer) && Array.isArray(answer.generations) ? answer.generations : [];
  const entries = list.map(parseListedHistory).filter((entry) => entry !== null);
  const bridge = getDesktopBridge();
  if (!bridge) return entries;
  const areDeleted = await Promise.all(entries.map((entry) => isDeletedHere(bridge, entry)));
  return entries.filter((_, index) => !areDeleted[index]);
}

/** An image takes the exports with it that were made from it. */
async function isDeletedHere({ sync }: DesktopBridge, entry: ListedCloudHistory): Promise<boolean> {
  const { id, sourceImageId, aiGeneratedImageId } = entry;
  const answers = await Promise.all([
    sync.isRemoteDeleted('history-delete', id),
    sourceImageId !== null && sync.isRemoteDeleted('material-delete', sourceImageId),
    aiGeneratedImageId !== null && sync.isRemoteDeleted('material-delete', aiGeneratedImageId),
  ]);
  return answers.includes(true);
}
