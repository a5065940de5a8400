/** What follows from the service's answers to orders: of the runner's sheets and of single icons. */
import { isIconSetModel } from '@/lib/icon-set/icon-set-models';
import { useCreditsStore } from '@/stores/credits';
import { loadAiModelCatalog } from '../../ai/model-catalog';
import { isPageCovered } from '../../page/covered';
import { describeRefusal } from '../answers';
import type { QueueReply } from '../order-sheet';
import { getIconSetCollectionId } from '../sheets';
import { loadIconSetLibrary } from './load-library';
import { selectIconSet, showSheet, type WorkspaceSession } from './session';

export interface ReplyTexts {
  readonly priceChanged: string;
}

/** The built-in list stays when the service can't be asked. */
export async function loadIconSetModels({ store, lifetime }: WorkspaceSession): Promise<void> {
  const { signal } = lifetime;
  store.setState({ areModelsLoading: true });
  const catalog = await loadAiModelCatalog().catch((error) => {
    console.warn('[IconSet] The models could not be loaded:', error);
    return null;
  });
  if (signal.aborted) return;
  const models = catalog?.generation?.filter(({ id }) => isIconSetModel(id));
  store.setState({ areModelsLoading: false, ...(models && { models }) });
}

export async function loadIconSetBalance({ store, userId, lifetime }: WorkspaceSession): Promise<void> {
  const { signal } = lifetime;
  if (!userId) return;
  await useCreditsStore.getState().fetchBalance(userId);
  if (!signal.aborted) store.setState({ isBalanceFresh: true });
}

/** `model` is the one that was sent: a new price is that model's. */
export function handleIconSetQueueReply(
  session: WorkspaceSession,
  { response, answer, model, texts }: QueueReply & { readonly model: string; readonly texts: ReplyTexts },
): void {
  const { store, lifetime } = session;
  if (lifetime.signal.aborted) return;
  const { jobId, code, requiredCredits } = answer;
  if (response.ok) {
    // What the library was asked before knows nothing of this job.
    session.changes += 1;
    if (typeof jobId === 'string') {
      store.setState(({ activeJobs }) => ({
        activeJobs: activeJobs.some((job) => job.jobId === jobId) ? activeJobs : [...activeJobs, { jobId }],
      }));
    }
    void loadIconSetLibrary(session);
  } else if (code === 'price_changed' && typeof requiredCredits === 'number') {
    store.setState(({ models }) => ({
      models: models.map((one) => (one.id === model ? { ...one, costMultiplier: requiredCredits / 100 } : one)),
      message: texts.priceChanged,
    }));
  } else if (response.status === 402) {
    // The shortfall says it.
    store.setState({ message: null });
  } else {
    store.setState({ message: describeRefusal(response, answer) });
  }
}

/**
 * A new set is shown from its first order on: the places of its icons, then its first sheet. Later ones throw nobody back
 * to it.
 */
export function followQueuedSheet(
  session: WorkspaceSession,
  job: { readonly jobId: string; readonly collectionId: string },
): void {
  const { sheets } = session.store.getState();
  const isKnown = sheets.some((sheet) => getIconSetCollectionId(sheet) === job.collectionId);
  // The next sheet may be ordered before the library has heard of the first.
  if (!isKnown && session.awaited?.collectionId !== job.collectionId) {
    session.awaited = job;
    if (!isPageCovered()) showSheet(session, null);
  }
  void loadIconSetLibrary(session);
}

/** Whoever resumes a set wants to see it. A sheet ordered before the restart isn't queued again: nobody else awaits it. */
export function followResumedSet(
  session: WorkspaceSession,
  { id, jobId }: { readonly id: string; readonly jobId?: string },
): void {
  const made = session.store.getState().sheets.find((sheet) => getIconSetCollectionId(sheet) === id);
  session.awaited = null; // also when they had looked away from it
  if (made) selectIconSet(session, made);
  else if (jobId) followQueuedSheet(session, { jobId, collectionId: id });
}
