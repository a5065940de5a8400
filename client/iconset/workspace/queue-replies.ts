/** Updates the workspace after the service's responses to orders, both for whole sheets and for single icons. */
import { isIconSetModel } from '@/lib/icon-set/icon-set-models';
import { useCreditsStore } from '@/stores/credits';
import { loadAiModelCatalog } from '../../ai/model-catalog';
import { isPageCovered } from '../../page/covered';
import { describeRefusal } from '../icon-set-response';
import type { QueueReply } from '../order-sheet';
import { getIconSetCollectionId } from '../sheets';
import { loadIconSetLibrary } from './load-library';
import { selectIconSet, showSheet, type WorkspaceSession } from './session';

export interface ReplyTexts {
  readonly priceChanged: string;
}

/** Keeps the built-in list when the service can't be reached. */
export async function loadIconSetModels({ store, lifetime }: WorkspaceSession): Promise<void> {
  const { signal } = lifetime;
  store.setState({ areModelsLoading: true });
  const catalog = await loadAiModelCatalog().catch((error) => {
    console.warn('[IconSet] Failed to load the models:', error);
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

/** `model` is the model that was ordered, to which a new price applies. */
export function handleIconSetQueueReply(
  session: WorkspaceSession,
  { response, body, model, texts }: QueueReply & { readonly model: string; readonly texts: ReplyTexts },
): void {
  const { store, lifetime } = session;
  if (lifetime.signal.aborted) return;
  const { jobId, code, requiredCredits } = body;
  if (response.ok) {
    if (typeof jobId === 'string') addActiveJob(session, jobId);
  } else if (code === 'price_changed' && typeof requiredCredits === 'number') {
    store.setState(({ models }) => ({
      models: models.map((entry) => (entry.id === model ? { ...entry, costMultiplier: requiredCredits / 100 } : entry)),
      message: texts.priceChanged,
    }));
  } else if (response.status === 402) {
    // The form already shows how many credits are missing.
    store.setState({ message: null });
  } else {
    store.setState({ message: describeRefusal(response, body) });
  }
}

function addActiveJob(session: WorkspaceSession, jobId: string): void {
  // Drops responses to earlier requests for the library, which don't contain this job.
  session.changes += 1;
  session.store.setState(({ activeJobs }) => ({
    activeJobs: activeJobs.some((job) => job.jobId === jobId) ? activeJobs : [...activeJobs, { jobId }],
  }));
  void loadIconSetLibrary(session);
}

/** Shows a new set from its first order on, first as placeholders. Later sheets don't bring the user back to it. */
export function followQueuedSheet(
  session: WorkspaceSession,
  job: { readonly jobId: string; readonly collectionId: string },
): void {
  const { sheets } = session.store.getState();
  // A sync may import the job's own sheet before this call, which doesn't make it a later one.
  const isKnown = sheets.some(
    (sheet) => getIconSetCollectionId(sheet) === job.collectionId && sheet.jobId !== job.jobId,
  );
  // The next sheet may be ordered before the library lists the first.
  if (!isKnown && session.awaited?.collectionId !== job.collectionId) {
    session.awaited = job;
    if (!isPageCovered()) showSheet(session, null);
  }
  addActiveJob(session, job.jobId);
}

/** Shows a resumed set. A sheet ordered before a restart isn't queued again, so it has to be awaited here. */
export function followResumedSet(
  session: WorkspaceSession,
  { id, jobId }: { readonly id: string; readonly jobId?: string },
): void {
  const existing = session.store.getState().sheets.find((sheet) => getIconSetCollectionId(sheet) === id);
  session.awaited = null; // even if the user had switched to another set
  if (existing) selectIconSet(session, existing);
  else if (jobId) followQueuedSheet(session, { jobId, collectionId: id });
}
