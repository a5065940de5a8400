/**
 * Decides which of the account's images a page without a host stores in its own database: AI images for free users, and
 * uploaded images for users whose plan is in its grace period. In the desktop application this does nothing because the
 * host stores every image.
 */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { SUBSCRIPTION_TIERS } from '@/lib/billing/plans';
import { getSessionUserId } from '@/stores/session';
import { useSubscriptionStore } from '@/stores/subscription';
import { captureAccount } from '../account/account-scope';
import { scheduleAfterPageSettled } from '../page/settled';
import type { AiResultRecord } from './prediction-records';

const loadSyncManager = async () => (await import('../page-db/sync-manager')).syncManager;

/** Null while the user's plan is unknown. */
export const useKnownTier = (): number | null =>
  useSubscriptionStore(({ subscription, lastUpdated, error }) =>
    lastUpdated === null && error === null ? null : (subscription?.tier ?? SUBSCRIPTION_TIERS.FREE),
  );

/** Starts or stops the downloads according to the user's plan. Returns a function that cancels a pending start. */
export function runWebDownloadSyncPolicy(userId: string | null, tier: number | null): () => void {
  if (getDesktopBridge() || !userId || tier === null) return () => {};
  const controller = new AbortController();
  const report = (error: unknown) => {
    if (!controller.signal.aborted) console.error('[AIGeneratorPanel] Grace period sync check failed:', error);
  };
  const isFree = tier === SUBSCRIPTION_TIERS.FREE;
  if (!isFree) loadSyncManager().then((syncManager) => syncManager.stop(), report);
  const start = isFree ? startDownloads : startUploadDownloads;
  const cancel = scheduleAfterPageSettled(() => start(userId, controller.signal).catch(report));
  return () => {
    controller.abort();
    cancel();
  };
}

async function startDownloads(userId: string, signal: AbortSignal): Promise<void> {
  const syncManager = await loadSyncManager();
  if (!signal.aborted) syncManager.startSync(userId);
}

async function startUploadDownloads(userId: string, signal: AbortSignal): Promise<void> {
  const { downloadUploadsInGracePeriod } = await import('../page-db/grace-period');
  await downloadUploadsInGracePeriod(userId, signal);
}

const isFreeUserOfPage = (): boolean =>
  !getDesktopBridge() &&
  (useSubscriptionStore.getState().subscription?.tier ?? SUBSCRIPTION_TIERS.FREE) === SUBSCRIPTION_TIERS.FREE;

/** Stores results of the signed-in account in this browser, for free users only. */
export async function downloadResultsOfFreeUser(results: readonly AiResultRecord[]): Promise<void> {
  const userId = getSessionUserId();
  if (!userId || results.length === 0 || !isFreeUserOfPage()) return;
  const { isCurrent } = captureAccount();
  const images = results.map(({ id, url, createdAt, generationMeta, editSetId, iterationIdx }) => {
    const prompt = generationMeta?.userDescription ?? null;
    return { id, url, createdAt, displayName: prompt, prompt, editSetId, iterationIdx };
  });
  try {
    const syncManager = await loadSyncManager();
    if (isCurrent()) await syncManager.syncFromCloudResults(images, userId);
  } catch (error) {
    console.error('[SyncManager] Failed to queue download:', error);
  }
}

/** Downloads a newly made image before all others. */
export async function downloadFinishedImage({ id, url, createdAt, generationMeta }: AiResultRecord): Promise<void> {
  if (!isFreeUserOfPage()) return;
  const { isCurrent } = captureAccount();
  try {
    const syncManager = await loadSyncManager();
    const metadata = { createdAt, prompt: generationMeta?.userDescription };
    if (isCurrent()) await syncManager.queueDownload(id, url, metadata, true);
  } catch (error) {
    console.error('[SyncManager] Failed to queue download:', error);
  }
}
