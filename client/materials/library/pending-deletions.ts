import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { readCloudKind } from '@/lib/materials/kinds';
import { isRecord } from '@/lib/utils/records';

const MAX_JOBS = 500;

/**
 * Images deleted here but not in the cloud yet, by cloud id: a running sync reports them only at its end. If more jobs
 * are pending than the host lists, such as after deleting many images, the given recent deletions also count.
 */
export async function listPendingDeletions(
  recent: ReadonlyMap<string, CloudMaterialKind>,
): Promise<ReadonlyMap<string, CloudMaterialKind>> {
  const jobs = (await getDesktopBridge()?.sync.listJobs('failed', MAX_JOBS)) ?? [];
  const pending = new Map(jobs.length < MAX_JOBS ? [] : recent);
  for (const { kind, remoteId, payload } of jobs) {
    if (kind !== 'material-delete' || remoteId === null) continue;
    pending.set(remoteId, readCloudKind(isRecord(payload) && payload.remoteKind));
  }
  return pending;
}
