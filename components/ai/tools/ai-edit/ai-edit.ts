import { createStore, type StoreApi } from 'zustand';
import { captureAccount } from '@/client/account/account-scope';
import type { AIWebSocketValue } from '@/client/ai/AIWebSocketProvider';
import { dismissFailedJob, sayContentBlocked } from '@/client/ai/failed-jobs';
import type { AiJobUpdate } from '@/client/ai/job-updates';
import { keepResult } from '@/client/ai/keep-result';
import { requestAiJobs } from '@/client/ai/prediction-records';
import { type AiQueueResponse, queueAiJob } from '@/client/ai/queue-job';
import { dispatchAiResultsUpdated } from '@/client/ai/result-events';
import { isOutOfReach } from '@/client/ai/temporary-upload';
import { deleteMaterial } from '@/client/materials/delete-material';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { buildAiEditDisplayName } from '@/lib/ai/display-names';
import { isLocalImageId } from '@/lib/materials/material-address';
import { describeError } from '@/lib/utils/describe-error';
import { useCreditsStore } from '@/stores/credits';
import { canPay } from '../can-pay';
import type { AIEditDialogProps } from '../dialog-props';
import { type EditRefusalTexts, explainRefusal } from './edit-refusal';
import {
  type AiEditIteration,
  type AiEditIterations,
  createSourceEntry,
  findIteration,
  findSource,
  isResult,
  loadEditSetIterations,
  ORIGINAL_ID,
} from './iterations';
import { uploadEditSource } from './upload-source';

export interface AiEditTexts extends EditRefusalTexts {
  readonly enterPrompt: string;
}

export type AiEditSource = Pick<
  AIEditDialogProps,
  'sourceImageUrl' | 'sourceImageId' | 'sourceImageDisplayName' | 'editSetId' | 'onEditSetCreated'
>;

export interface AiEditOrder {
  readonly prompt: string;
  readonly model: string;
  readonly includeReferencePrompt: boolean;
  readonly onOpenCreditsDialog: () => void;
}

interface AiEditPendingJob {
  readonly jobId: string;
  readonly predictionId: string;
  /** The placeholder's. */
  readonly iterationId: string;
}

interface AiEditState {
  readonly iterations: AiEditIterations;
  /** An entry's id, or `ORIGINAL_ID`. It is shown, and it is what the next edit changes. */
  readonly selectedId: string;
  readonly editSetId: string | null;
  readonly pending: readonly AiEditPendingJob[];
  readonly error: string | null;
  readonly isSubmitting: boolean;
  readonly isUploading: boolean;
  readonly isOnCooldown: boolean;
}

/** Which images a request names. */
interface EditImages {
  readonly referenceImageR2Key?: string;
  readonly referenceImageId?: string;
  readonly sourceImageId?: string;
}

type JobRegistry = Pick<AIWebSocketValue, 'registerPrediction' | 'unregisterPrediction'>;

const COOLDOWN_MS = 3000;
/** How often the service is asked for jobs whose dialog is closed. */
const UNATTENDED_POLL_MS = 10_000;

/**
 * One image and the versions that the service makes of it. Jobs that still run when the dialog closes are followed to
 * their end: they are paid.
 */
export class AiEdit {
  readonly store: StoreApi<AiEditState>;
  readonly account = captureAccount();
  readonly #source: AiEditSource;
  readonly #jobs: JobRegistry;
  readonly #texts: AiEditTexts;
  /** Of the images that finished since the dialog opened. */
  readonly #newIds = new Set<string>();
  /** Names the source image on the service, when it was uploaded for this purpose only. */
  #temporaryKey: string | null = null;
  #isClosed = false;
  #unattendedPolls: ReturnType<typeof setInterval> | undefined;

  constructor(source: AiEditSource, jobs: JobRegistry, texts: AiEditTexts) {
    this.#source = source;
    this.#jobs = jobs;
    this.#texts = texts;
    this.store = createStore<AiEditState>(() => ({
      iterations: [createSourceEntry(source.sourceImageUrl)],
      selectedId: ORIGINAL_ID,
      editSetId: source.editSetId,
      pending: [],
      error: null,
      isSubmitting: false,
      isUploading: false,
      isOnCooldown: false,
    }));
  }

  /** The versions from earlier. */
  async open(): Promise<void> {
    this.#isClosed = false;
    clearInterval(this.#unattendedPolls);
    const { editSetId, sourceImageUrl } = this.#source;
    if (!editSetId) return;
    try {
      const loaded = await loadEditSetIterations(editSetId, sourceImageUrl, this.account.expectedNamespace);
      const [newest] = loaded;
      if (!newest) return;
      this.store.setState(({ iterations, selectedId }) => {
        // Work may have begun meanwhile.
        const added = iterations.filter(
          ({ isOriginal, id }) => !isOriginal && !loaded.some((entry) => entry.id === id),
        );
        return {
          iterations: [...added, ...loaded],
          selectedId: selectedId === ORIGINAL_ID && added.length === 0 ? newest.id : selectedId,
        };
      });
    } catch (error) {
      console.error('Failed to fetch edit set iterations:', error);
    }
  }

  /** Nobody watches any more. */
  close(): void {
    this.#isClosed = true;
    this.#unattendedPolls = setInterval(() => {
      const { pending, isSubmitting } = this.store.getState();
      if ((pending.length > 0 || isSubmitting) && this.account.isCurrent()) void this.pollEditJobs();
      else clearInterval(this.#unattendedPolls);
    }, UNATTENDED_POLL_MS);
  }

  readonly setError = (error: string | null): void => this.store.setState({ error });

  async submitAiEdit(order: AiEditOrder): Promise<void> {
    const { isSubmitting, isOnCooldown } = this.store.getState();
    if (isSubmitting || isOnCooldown) return; // two clicks, one job
    this.setError(null);
    if (!order.prompt.trim()) return this.setError(this.#texts.enterPrompt);
    this.store.setState({ isSubmitting: true });
    const { onOpenCreditsDialog: askForCredits } = order;
    if (await canPay(1, { onTooLow: askForCredits, onUnknown: askForCredits })) {
      const images = await this.#findImages();
      if (images) await this.#queueAiEdit(order, images);
    }
    this.store.setState({ isSubmitting: false });
  }

  /** Null after saying why there are none. */
  async #findImages(): Promise<EditImages | null> {
    const { iterations, selectedId, editSetId } = this.store.getState();
    const source = findSource(iterations);
    const selected = findIteration(iterations, selectedId);
    const knownId = source && source.id !== ORIGINAL_ID ? source.id : this.#source.sourceImageId;
    const sourceImageId = knownId && !isLocalImageId(knownId) ? knownId : undefined;
    if (selected && !selected.isOriginal) {
      if (!editSetId && !sourceImageId) return this.#refuse('No source image available. Please select an image first.');
      return { referenceImageId: selected.id, sourceImageId };
    }
    if (source && isOutOfReach(source.url)) return this.#uploadSource(source);
    if (!sourceImageId) return this.#refuse('No reference image available. Please select an image first.');
    return { referenceImageId: sourceImageId, sourceImageId };
  }

  #refuse(error: string): null {
    this.setError(error);
    return null;
  }

  /** Once: a second edit of it uses the first upload. */
  async #uploadSource({ url }: AiEditIteration): Promise<EditImages | null> {
    if (this.#temporaryKey) return { referenceImageR2Key: this.#temporaryKey };
    this.store.setState({ isUploading: true });
    const uploaded = await uploadEditSource({ url, imageId: this.#source.sourceImageId }, this.account);
    this.store.setState({ isUploading: false });
    if (!uploaded) return this.#refuse('Failed to upload image for processing. Please try again.');
    if (uploaded.kind === 'temporary') {
      this.#temporaryKey = uploaded.r2Key;
      return { referenceImageR2Key: uploaded.r2Key };
    }
    const { id, url: cloudUrl } = uploaded;
    this.#change(({ isOriginal }) => isOriginal === true, { id, url: cloudUrl });
    return { referenceImageId: id, sourceImageId: id };
  }

  async #queueAiEdit(order: AiEditOrder, images: EditImages): Promise<void> {
    const { prompt, model, includeReferencePrompt, onOpenCreditsDialog } = order;
    const { sourceImageDisplayName } = this.#source;
    const iterationId = `placeholder-${Date.now()}`;
    const placeholder: AiEditIteration = { id: iterationId, url: '', isPlaceholder: true };
    this.store.setState(({ iterations }) => ({ iterations: [placeholder, ...iterations] }));
    try {
      const body = {
        prompt,
        model,
        ...images,
        editSetId: this.store.getState().editSetId ?? undefined,
        includeReferencePrompt,
        displayName: buildAiEditDisplayName({ sourceImageDisplayName, prompt }),
      };
      this.#follow(await queueAiJob('/api/ai/edit-queue', body, this.account.expectedNamespace), iterationId);
    } catch (error) {
      this.#temporaryKey = null; // it may have expired
      this.#remove(iterationId);
      this.setError(explainRefusal(error, this.#texts, onOpenCreditsDialog));
    }
    this.store.setState({ isOnCooldown: true });
    setTimeout(() => this.store.setState({ isOnCooldown: false }), COOLDOWN_MS);
  }

  #follow(queued: AiQueueResponse, iterationId: string): void {
    const { jobId, predictionIds, editSetId, iterationIdx, creditsRemaining } = queued;
    const [predictionId = ''] = predictionIds;
    if (creditsRemaining !== undefined && this.account.isCurrent()) {
      useCreditsStore.getState().setBalance(creditsRemaining);
    }
    this.#change(({ id }) => id === iterationId, { jobId, iterationIdx });
    if (editSetId && !this.store.getState().editSetId) {
      this.store.setState({ editSetId });
      if (!this.#isClosed) this.#source.onEditSetCreated?.(editSetId);
    }
    this.store.setState((state) => ({
      pending: [
        ...state.pending.filter((job) => job.predictionId !== predictionId),
        { jobId, predictionId, iterationId },
      ],
    }));
    this.#jobs.registerPrediction({
      predictionId,
      jobId,
      source: 'edit',
      onUpdate: this.#handleEditPredictionUpdate,
    });
  }

  readonly #handleEditPredictionUpdate = ({ predictionId, status, imageId, imageUrl }: AiJobUpdate): void => {
    const job = this.store.getState().pending.find((entry) => entry.predictionId === predictionId);
    if (!job) return; // a poll was faster
    if (status === 'completed' && imageId && imageUrl) this.#complete(job, { id: imageId, url: imageUrl });
    if (status === 'failed' || status === 'censored') this.#giveUp(job, status === 'censored', true);
  };

  /** For times without a socket. */
  async pollEditJobs(): Promise<void> {
    const { pending } = this.store.getState();
    if (pending.length === 0) return;
    try {
      const jobIds = pending.map(({ jobId }) => jobId);
      for (const record of await requestAiJobs(jobIds, this.account.expectedNamespace)) {
        const { jobId, status, images, isRefunded } = record;
        const job = this.store.getState().pending.find((entry) => entry.jobId === jobId);
        if (!job) continue;
        if (status === 'completed') this.#complete(job, images[0]);
        if (['failed', 'cancelled', 'censored'].includes(status)) this.#giveUp(job, status === 'censored', isRefunded);
      }
    } catch (error) {
      console.error('Polling error:', describeError(error));
    }
  }

  #complete(job: AiEditPendingJob, image: { readonly id: string; readonly url: string } | undefined): void {
    this.#forget(job);
    if (image) {
      this.#newIds.add(image.id);
      this.#change(({ id }) => id === job.iterationId, { ...image, isPlaceholder: false });
      this.store.setState(({ iterations, selectedId }) => {
        const isWaiting = selectedId === job.iterationId || findIteration(iterations, selectedId)?.isOriginal;
        return isWaiting ? { selectedId: image.id } : {};
      });
      const made = findIteration(this.store.getState().iterations, image.id);
      if (made && this.#isClosed) void this.keepIteration(made);
    }
    if (this.account.isCurrent()) dispatchAiResultsUpdated();
  }

  #giveUp(job: AiEditPendingJob, isCensored: boolean, isRefunded: boolean): void {
    this.#forget(job);
    this.#change(({ id }) => id === job.iterationId, { isPlaceholder: false, isFailed: true, isCensored });
    this.store.setState(({ selectedId }) => (selectedId === job.iterationId ? { selectedId: ORIGINAL_ID } : {}));
    if (!this.account.isCurrent()) return;
    if (isCensored) sayContentBlocked();
    else if (isRefunded) {
      useCreditsStore.getState().invalidate();
      void useCreditsStore.getState().fetchBalance();
    }
  }

  #forget({ predictionId }: AiEditPendingJob): void {
    this.#jobs.unregisterPrediction(predictionId);
    this.store.setState(({ pending }) => ({ pending: pending.filter((job) => job.predictionId !== predictionId) }));
  }

  /** False for what can't be selected. */
  select({ id, isFailed }: AiEditIteration): boolean {
    if (!isFailed) this.store.setState({ selectedId: id });
    return !isFailed;
  }

  async deleteAiEditIteration(iteration: AiEditIteration): Promise<void> {
    if (isResult(iteration) && (await deleteMaterial(iteration.id, 'ai'))) this.#remove(iteration.id);
  }

  dismissFailedIteration({ id, jobId }: AiEditIteration): void {
    this.#remove(id);
    if (jobId) void dismissFailedJob(jobId);
  }

  /** The selected image, if it was made since the dialog opened. */
  findNewResult(): AiEditIteration | null {
    const { iterations, selectedId } = this.store.getState();
    const selected = findIteration(iterations, selectedId);
    return selected && isResult(selected) && this.#newIds.has(selected.id) ? selected : null;
  }

  /** On this device. */
  keepIteration({ id, url, iterationIdx = 0 }: AiEditIteration): Promise<DesktopMaterial | null> {
    const { sourceImageDisplayName } = this.#source;
    const displayName = buildAiEditDisplayName({ sourceImageDisplayName, prompt: `edit-${iterationIdx}` });
    return keepResult({ id, url, fileName: `ai-edit-${id}.png`, displayName, what: 'AI edit' }, this.account);
  }

  #change(isMeant: (entry: AiEditIteration) => boolean, fields: Partial<AiEditIteration>): void {
    this.store.setState(({ iterations }) => ({
      iterations: iterations.map((entry) => (isMeant(entry) ? { ...entry, ...fields } : entry)),
    }));
  }

  #remove(id: string): void {
    this.store.setState(({ iterations, selectedId }) => ({
      iterations: iterations.filter((entry) => entry.id !== id),
      selectedId: selectedId === id ? ORIGINAL_ID : selectedId,
    }));
  }
}
