import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { readCloudKind } from '@/lib/materials/kinds';
import { isRecord } from '@/lib/utils/records';

const MOST_JOBS = 500;

/**
 * By cloud id: images that were deleted here, while the cloud still has them. A long sync tells it only at its end. When
 * more is waiting than the host lists, as after a deletion of many images with their exports, those given count, too.
 */
export async function listWaitingDeletions(
  recent: ReadonlyMap<string, CloudMaterialKind>,
): Promise<ReadonlyMap<string, CloudMaterialKind>> {
  const jobs = (await getDesktopBridge()?.sync.listJobs('failed', MOST_JOBS)) ?? [];
  const waiting = new Map(jobs.length < MOST_JOBS ? [] : recent);
  for (const { kind, remoteId, payload } of jobs) {
    if (kind !== 'material-delete' || remoteId === null) continue;
    waiting.set(remoteId, readCloudKind(isRecord(payload) && payload.remoteKind));
  }
  return waiting;
}
