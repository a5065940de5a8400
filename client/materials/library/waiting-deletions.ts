import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { readCloudKind } from '@/lib/materials/kinds';
import { isRecord } from '@/lib/utils/records';

const MOST_JOBS = 500;

/** By cloud id: images that were deleted here, while the cloud still has them. A long sync tells it only at its end. */
export async function listWaitingDeletions(): Promise<ReadonlyMap<string, CloudMaterialKind>> {
  const waiting = new Map<string, CloudMaterialKind>();
  for (const { kind, remoteId, payload } of (await getDesktopBridge()?.sync.listJobs('failed', MOST_JOBS)) ?? []) {
    if (kind !== 'material-delete' || remoteId === null) continue;
    waiting.set(remoteId, readCloudKind(isRecord(payload) && payload.remoteKind));
  }
  return waiting;
}
