import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord, textOrNull, toText } from '@/lib/utils/records';

/** An image that the service has enlarged before. */
export interface UpscaleHistoryEntry {
  readonly historyId: string;
  readonly model: string;
  /** The factor in the order. Null for models without scale factors. */
  readonly scaleFactor: string | null;
  /** Empty when the service gave none. */
  readonly resultImageId: string;
  readonly resultImageUrl: string;
}

/** Two enlargements of an image are the same when these fields are equal. */
export type UpscaleChoice = Pick<UpscaleHistoryEntry, 'model' | 'scaleFactor'>;

export const findUpscale = (history: readonly UpscaleHistoryEntry[], { model, scaleFactor }: UpscaleChoice) =>
  history.find((entry) => entry.model === model && entry.scaleFactor === scaleFactor);

/** Newest first. */
export async function loadUpscaleHistory(
  sourceImageId: string,
  expectedNamespace: StorageNamespace,
): Promise<readonly UpscaleHistoryEntry[]> {
  const url = `/api/ai/upscale-history?${new URLSearchParams({ sourceImageId })}`;
  const response = await universalFetch(url, { cache: 'no-store', expectedNamespace });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const body: unknown = await response.json();
  const entries = isRecord(body) && Array.isArray(body.upscales) ? body.upscales : [];
  return entries.flatMap((entry) => parseEntry(entry) ?? []);
}

/** Returns null for an entry without an image. */
export function parseEntry(value: unknown): UpscaleHistoryEntry | null {
  if (!isRecord(value)) return null;
  const { historyId, model, scaleFactor, resultImageId, resultImageUrl } = value;
  if (typeof resultImageUrl !== 'string' || !resultImageUrl) return null;
  return {
    historyId: String(historyId),
    model: String(model),
    scaleFactor: textOrNull(scaleFactor),
    resultImageId: toText(resultImageId),
    resultImageUrl,
  };
}
