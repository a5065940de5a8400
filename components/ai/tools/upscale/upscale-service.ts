import { requestAiJob } from '@/client/ai/queue-job';
import { needsTemporaryUpload, uploadTemporarySourceImage } from '@/client/ai/temporary-upload';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord } from '@/lib/utils/records';
import type { UpscaleDialogProps } from '../dialog-props';

/** An image that the service has enlarged before. */
export interface UpscaleHistoryEntry {
  readonly historyId: string;
  readonly model: string;
  /** As it was asked for; null for models without. */
  readonly scaleFactor: string | null;
  /** Empty when the service gave none. */
  readonly resultImageId: string;
  readonly resultImageUrl: string;
}

export type UpscaleSource = Pick<UpscaleDialogProps, 'sourceImageUrl' | 'sourceImageId' | 'sourceType'>;
/** What makes two enlargements of an image the same. */
export type UpscaleChoice = Pick<UpscaleHistoryEntry, 'model' | 'scaleFactor'>;

export type QueuedUpscale =
  | { readonly existing: UpscaleHistoryEntry }
  | { readonly existing: null; readonly jobId: string; readonly predictionId: string };

export const findUpscale = (history: readonly UpscaleHistoryEntry[], { model, scaleFactor }: UpscaleChoice) =>
  history.find((entry) => entry.model === model && entry.scaleFactor === scaleFactor);

/** Newest first. */
export async function loadUpscaleHistory(
  sourceImageId: string,
  expectedNamespace: StorageNamespace,
): Promise<readonly UpscaleHistoryEntry[]> {
  const address = `/api/ai/upscale-history?${new URLSearchParams({ sourceImageId })}`;
  const response = await universalFetch(address, { cache: 'no-store', expectedNamespace });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const answer: unknown = await response.json();
  const entries = isRecord(answer) && Array.isArray(answer.upscales) ? answer.upscales : [];
  return entries.flatMap((entry) => parseEntry(entry) ?? []);
}

/** The same enlargement is never paid twice: then the earlier result comes back. */
export async function queueUpscale(
  { sourceImageUrl, sourceImageId, sourceType }: UpscaleSource,
  { model, scaleFactor }: UpscaleChoice,
  expectedNamespace: StorageNamespace,
): Promise<QueuedUpscale> {
  const upload = needsTemporaryUpload(sourceImageId, sourceImageUrl)
    ? await uploadTemporarySourceImage(sourceImageUrl, `upscale-source-${Date.now()}.png`, expectedNamespace)
    : null;
  const body = { sourceImageId, sourceImageR2Key: upload?.r2Key, sourceType, model, scaleFactor };
  const answer = await requestAiJob('/api/ai/upscale-queue', body, expectedNamespace);
  const existing = parseEntry(answer.existingUpscale);
  if (existing) return { existing: { ...existing, model, scaleFactor } };
  const { jobId, predictionId } = answer;
  if (typeof jobId !== 'string' || typeof predictionId !== 'string' || !jobId || !predictionId) {
    throw new Error('Invalid response from server');
  }
  return { existing: null, jobId, predictionId };
}

function parseEntry(value: unknown): UpscaleHistoryEntry | null {
  if (!isRecord(value)) return null;
  const { historyId, model, scaleFactor, resultImageId, resultImageUrl } = value;
  if (typeof resultImageUrl !== 'string' || !resultImageUrl) return null;
  return {
    historyId: String(historyId),
    model: String(model),
    scaleFactor: typeof scaleFactor === 'string' ? scaleFactor : null,
    resultImageId: typeof resultImageId === 'string' ? resultImageId : '',
    resultImageUrl,
  };
}
