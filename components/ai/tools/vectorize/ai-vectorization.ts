import { createStore } from 'zustand';
import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import { type AiJobEnd, type JobRegistry, orderAiJob, type RunningJob, takeOverAiJobs } from '@/client/ai/order-job';
import { describeToolError, isTooExpensive, type ToolErrorTexts } from '@/client/ai/queue-job';
import { sendTemporaryFile } from '@/client/ai/temporary-upload';
import type { AiVectorizeModel } from '@/lib/ai/model-types';
import { generateIconPNG } from '@/lib/generator/compositor';
import { loadRenderSource } from '@/lib/generator/load-image';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { isRecord } from '@/lib/utils/records';
import { getSourceKey } from '../order-for-image';

const PATH = '/api/ai/vectorize-queue';
/** In pixels. The service doesn't need more to redraw an icon. */
const SIZE = 224;
const NO_REASON = 'Failed to queue AI vectorization';

export interface AiVectorizationTexts extends ToolErrorTexts {
  readonly failed: string;
  readonly censored: string;
}

export interface AiVectorizationOrder {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly processingOptions: ProcessingOptions;
  readonly displayName: string | null;
  readonly model: AiVectorizeModel;
  readonly onOpenCreditsDialog: () => void;
}

interface AiVectorizationState {
  readonly isProcessing: boolean;
  readonly resultUrl: string | null;
  readonly error: string | null;
}

export class AiVectorization {
  readonly store = createStore<AiVectorizationState>(() => ({ isProcessing: false, resultUrl: null, error: null }));
  readonly #jobs: JobRegistry;
  readonly #texts: AiVectorizationTexts;
  /** Jobs that were ordered earlier and are still running. */
  #running: Promise<readonly RunningJob[]> = Promise.resolve([]);

  constructor(jobs: JobRegistry, texts: AiVectorizationTexts) {
    this.#jobs = jobs;
    this.#texts = texts;
  }

  async takeOver(image: Pick<AiVectorizationOrder, 'sourceImageUrl' | 'sourceImageId'>): Promise<void> {
    this.#running = takeOverAiJobs(this.#jobs, {
      path: PATH,
      source: getSourceKey(image),
      account: captureAccount(),
      onEnd: this.#settle,
      onWait: (isProcessing) => this.store.setState({ isProcessing }),
    });
    if ((await this.#running).length > 0) this.store.setState({ isProcessing: true });
  }

  async start(order: AiVectorizationOrder): Promise<void> {
    if (this.store.getState().isProcessing) return;
    const account = captureAccount();
    const { processingOptions, displayName, model } = order;
    this.store.setState({ isProcessing: true, error: null });
    try {
      await orderAiJob(this.#jobs, {
        path: PATH,
        account,
        source: getSourceKey(order),
        choice: { model: model.id, processingOptions },
        price: model.costCredits,
        running: this.#running,
        createBody: async () => {
          this.store.setState({ resultUrl: null });
          return { sourceImageR2Key: await uploadIcon(order, account), model: model.id };
        },
        result: {
          displayName: displayName ? `${displayName} vectorized` : 'Vectorized image',
          kind: 'vectorized',
          extension: 'svg',
        },
        onEnd: this.#settle,
      });
    } catch (error) {
      if (isTooExpensive(error)) {
        order.onOpenCreditsDialog();
        return this.store.setState({ isProcessing: false });
      }
      console.error('AI vectorization failed:', error);
      this.store.setState({ isProcessing: false, error: describeToolError(error, this.#texts, NO_REASON) });
    }
  }

  readonly #settle = ({ status, imageUrl, lastError }: AiJobEnd): void => {
    const { censored, failed } = this.#texts;
    if (status === 'completed' && imageUrl) this.store.setState({ isProcessing: false, resultUrl: imageUrl });
    else this.store.setState({ isProcessing: false, error: status === 'censored' ? censored : lastError || failed });
  };
}

async function uploadIcon(
  { sourceImageUrl, processingOptions }: AiVectorizationOrder,
  { expectedNamespace }: AccountScope,
): Promise<string> {
  const source = await loadRenderSource(sourceImageUrl);
  const icon = await generateIconPNG(source, SIZE, processingOptions, 1, 'png', false);
  const response = await sendTemporaryFile(icon, 'source.png', expectedNamespace);
  const body: unknown = response.ok ? await response.json() : null;
  if (!isRecord(body) || typeof body.r2Key !== 'string') throw new Error('Failed to upload image for AI processing');
  return body.r2Key;
}
