import { createStore } from 'zustand';
import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import type { AIWebSocketValue } from '@/client/ai/AIWebSocketProvider';
import type { AiJobUpdate } from '@/client/ai/job-updates';
import { AiQueueRefusal, describeQueueError, type QueueErrorTexts, queueAiJob } from '@/client/ai/queue-job';
import { needsTemporaryUpload, uploadTemporarySourceImage } from '@/client/ai/temporary-upload';
import type { AiSegmentationModel } from '@/lib/ai/model-types';
import { describeError } from '@/lib/utils/describe-error';
import { useCreditsStore } from '@/stores/credits';
import type { ImageSourceType } from '@/stores/ui';
import { stepThrough } from '../basic-edit/edit-history';
import { canPay } from '../can-pay';
import { type LayerHistory, moveSegmentLayer, recordLayers } from './layer-stack';
import { loadSegmentSet, persistSegmentLayers, type SegmentLayers, type SegmentSetRecord } from './segment-service';

export interface SegmentTexts extends QueueErrorTexts {
  readonly balanceUnavailable: string;
}

export interface SegmentSource {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly sourceImageR2Key: string | null;
  readonly sourceType: ImageSourceType;
}

interface SegmentState {
  readonly step: 'config' | 'processing' | 'layers';
  readonly error: string | null;
  readonly isSubmitting: boolean;
  readonly isHistoryLoading: boolean;
  readonly numLayers: number;
  readonly setId: string | null;
  /** The job that is waited for. */
  readonly predictionId: string | null;
  readonly layers: SegmentLayers;
  readonly selectedLayerId: string | null;
  readonly history: LayerHistory;
}

type JobRegistry = Pick<AIWebSocketValue, 'registerPrediction' | 'unregisterPrediction'>;

/** One opening of the dialog: an image is taken apart, or comes back as it was, and its layers are arranged. */
export class Segmentation {
  readonly store = createStore<SegmentState>(() => ({
    step: 'config',
    error: null,
    isSubmitting: false,
    isHistoryLoading: false,
    numLayers: 4,
    setId: null,
    predictionId: null,
    layers: [],
    selectedLayerId: null,
    history: { entries: [], index: -1 },
  }));
  readonly account: AccountScope = captureAccount();
  readonly #jobs: JobRegistry;
  readonly #texts: SegmentTexts;
  /** Changes with each new request for layers: an answer to an older one no longer counts. */
  #request = 0;

  constructor(jobs: JobRegistry, texts: SegmentTexts) {
    this.#jobs = jobs;
    this.#texts = texts;
  }

  /** What is still awaited then is left to the service, which keeps it for the next opening. */
  close(): void {
    this.#request += 1;
    this.store.setState({ predictionId: null });
  }

  /** Brings back the newest layers of an image. Without any it stays as it is. */
  async restoreSegmentSetBySource(sourceImageId: string): Promise<void> {
    await this.#restore(async () => {
      const message = 'There are no layers';
      return loadSegmentSet({ sourceImageId }, this.account, message).catch((error) => {
        console.debug('No existing segmentation set found for source image:', error);
        return null;
      });
    });
  }

  /** Rejects when it can't be had. */
  async restoreSegmentSet(setId: string): Promise<void> {
    const record = await this.#restore(() =>
      loadSegmentSet({ setId }, this.account, 'Failed to fetch segmentation set'),
    );
    if (record?.set.status === 'failed') {
      this.store.setState({ error: record.set.lastError || 'Previous segmentation failed' });
    }
  }

  async submitSegmentation(
    source: SegmentSource,
    model: AiSegmentationModel,
    numLayers: number,
    onOpenCreditsDialog: () => void,
  ): Promise<void> {
    if (this.store.getState().isSubmitting) return;
    const { sourceImageUrl, sourceImageId, sourceImageR2Key } = source;
    if (!sourceImageUrl && !sourceImageId && !sourceImageR2Key) {
      return this.store.setState({ error: 'No source image provided' });
    }
    const request = this.#startRequest();
    this.store.setState({ isSubmitting: true, isHistoryLoading: false });
    try {
      if (!(await this.#canPay(getSegmentCost(model, numLayers), onOpenCreditsDialog))) return;
      this.store.setState({ error: null });
      const { jobId, predictionIds, setId } = await queueSegmentation(source, model, numLayers, this.account);
      const [predictionId] = predictionIds;
      if (!setId || !predictionId) throw new Error('Failed to submit segmentation job');
      refreshCredits();
      if (request !== this.#request) return;
      this.store.setState({ step: 'processing', setId });
      this.#follow(predictionId, jobId);
    } catch (error) {
      if (error instanceof AiQueueRefusal && error.isBalanceTooLow) onOpenCreditsDialog();
      else this.store.setState({ error: this.#describe(error) });
    } finally {
      this.store.setState({ isSubmitting: false });
    }
  }

  /** For times without a socket. */
  async poll(): Promise<void> {
    const { setId, predictionId } = this.store.getState();
    if (!setId || !predictionId) return;
    try {
      const { set } = await loadSegmentSet({ setId }, this.account, 'Failed to fetch segmentation set');
      this.#settle(predictionId, set.status, set.lastError);
    } catch (error) {
      console.error('Segmentation polling error:', error);
    }
  }

  readonly setNumLayers = (numLayers: number): void => this.store.setState({ numLayers });

  readonly selectLayer = (selectedLayerId: string): void => this.store.setState({ selectedLayerId });

  readonly toggleLayer = (id: string): void => {
    this.store.setState(({ layers }) => ({
      layers: layers.map((layer) => (layer.id === id ? { ...layer, isDeleted: !layer.isDeleted } : layer)),
    }));
    this.commitLayers();
  };

  /** While it is dragged. `commitLayers` ends that. */
  readonly moveLayer = (id: string, to: number): void =>
    this.store.setState(({ layers }) => ({ layers: moveSegmentLayer(layers, id, to) }));

  readonly commitLayers = (): void => {
    const { layers, history, setId } = this.store.getState();
    if (layers === history.entries[history.index]) return;
    this.store.setState({ history: recordLayers(history, layers) });
    if (setId) void persistSegmentLayers(setId, layers, this.account);
  };

  undo(): void {
    this.#step(-1);
  }

  redo(): void {
    this.#step(1);
  }

  #step(direction: -1 | 1): void {
    const history = stepThrough(this.store.getState().history, direction);
    if (history) this.store.setState({ history, layers: history.entries[history.index] });
  }

  #startRequest(): number {
    this.#request += 1;
    return this.#request;
  }

  /** Null when there is nothing, or when something else was asked for meanwhile. */
  async #restore(load: () => Promise<SegmentSetRecord | null>): Promise<SegmentSetRecord | null> {
    const request = this.#startRequest();
    this.store.setState({ isHistoryLoading: true });
    try {
      const record = await load();
      if (request !== this.#request || !record) return null;
      const { id, status, predictionId, jobId, numLayers } = record.set;
      if (status === 'completed') this.#showLayers(record);
      if (status === 'pending' || status === 'processing') {
        this.store.setState((state) => ({ step: 'processing', setId: id, numLayers: numLayers ?? state.numLayers }));
        if (predictionId && jobId) this.#follow(predictionId, jobId);
      }
      return record;
    } finally {
      if (request === this.#request) this.store.setState({ isHistoryLoading: false });
    }
  }

  /** False when there are none. */
  #showLayers({ set, layers }: SegmentSetRecord): boolean {
    if (layers.length === 0) return false;
    this.store.setState(({ history }) => ({
      step: 'layers',
      setId: set.id,
      layers,
      history: recordLayers(history, layers),
      selectedLayerId: layers.find(({ isDeleted }) => !isDeleted)?.id ?? null,
    }));
    return true;
  }

  #follow(predictionId: string, jobId: string): void {
    this.store.setState({ predictionId });
    // An earlier opening of the dialog may still be listening.
    this.#jobs.unregisterPrediction(predictionId);
    this.#jobs.registerPrediction({
      predictionId,
      jobId,
      source: 'segment',
      onUpdate: ({ status, lastError }: AiJobUpdate) => this.#settle(predictionId, status, lastError),
    });
  }

  /** Socket and poll may both tell of the end. */
  #settle(predictionId: string, status: string, lastError: string | null | undefined): void {
    const hasFailed = status === 'failed' || status === 'censored';
    if (!hasFailed && status !== 'completed') return;
    this.#jobs.unregisterPrediction(predictionId);
    if (hasFailed) refreshCredits();
    if (this.store.getState().predictionId !== predictionId) return;
    this.store.setState({ predictionId: null });
    if (hasFailed) this.store.setState({ step: 'config', error: lastError || 'Segmentation failed' });
    else void this.#loadCompletedSegmentSet();
  }

  async #loadCompletedSegmentSet(): Promise<void> {
    const request = this.#startRequest();
    const { setId } = this.store.getState();
    if (!setId) return;
    try {
      const record = await loadSegmentSet({ setId }, this.account, 'Failed to fetch completed set');
      if (request !== this.#request || this.#showLayers(record)) return;
      this.store.setState({ step: 'config', error: 'No layers returned from segmentation' });
    } catch (error) {
      if (request !== this.#request) return;
      this.store.setState({ step: 'config', error: describeError(error) || 'Failed to fetch results' });
    }
  }

  #canPay(cost: number, onOpenCreditsDialog: () => void): Promise<boolean> {
    return canPay(cost, {
      onTooLow: onOpenCreditsDialog,
      onUnknown: () => this.store.setState({ error: this.#texts.balanceUnavailable }),
    });
  }

  #describe(error: unknown): string {
    const isUnexplained = error instanceof AiQueueRefusal && !error.data.error && !error.data.message;
    if (isUnexplained && error.maxConcurrentJobs === null) return 'Failed to submit segmentation job';
    return describeQueueError(error, this.#texts) || 'Failed to submit job';
  }
}

async function queueSegmentation(
  { sourceImageUrl, sourceImageId, sourceImageR2Key, sourceType }: SegmentSource,
  model: AiSegmentationModel,
  numLayers: number,
  { expectedNamespace }: AccountScope,
) {
  let key = sourceImageR2Key;
  if (!key && needsTemporaryUpload(sourceImageId, sourceImageUrl)) {
    const name = `segment-source-${Date.now()}.png`;
    key = (await uploadTemporarySourceImage(sourceImageUrl, name, expectedNamespace)).r2Key;
  }
  const body = {
    sourceImageId: sourceImageId || undefined,
    sourceImageR2Key: key || undefined,
    sourceType,
    numLayers,
    model: model.id,
  };
  return queueAiJob('/api/ai/segment-queue', body, expectedNamespace);
}

function refreshCredits(): void {
  useCreditsStore.getState().invalidate();
  void useCreditsStore.getState().fetchBalance();
}

export const clampLayerCount = ({ minLayers, maxLayers, defaultLayers }: AiSegmentationModel, count: number): number =>
  Math.min(Math.max(count || defaultLayers, minLayers), maxLayers);

/** In hundredths of a credit. */
export const getSegmentCost = ({ baseCost, perLayerCost }: AiSegmentationModel, numLayers: number): number =>
  baseCost + numLayers * perLayerCost;
