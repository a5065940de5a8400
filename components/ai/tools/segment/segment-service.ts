/** The service's record of an image that was split into layers. */
import type { AccountScope } from '@/client/account/account-scope';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord, nonEmptyText, nonEmptyTextOrNull, numberOrNull, toText } from '@/lib/utils/records';
import { readFields, readRefusal } from '@/lib/utils/refusal';

export interface SegmentLayerRecord {
  readonly id: string;
  /** Place in the model's output, from 0. */
  readonly layerIdx: number;
  /** Place in the stack; 0 is drawn first. */
  readonly displayOrder: number;
  readonly imageUrl: string;
  readonly imageR2Key: string;
  /** Set for hidden layers, which stay in the set. */
  readonly isDeleted: boolean;
  readonly label?: string;
}

export type SegmentLayers = readonly SegmentLayerRecord[];

export interface SegmentSetRecord {
  readonly set: {
    readonly id: string;
    readonly status: string;
    readonly predictionId: string | null;
    readonly jobId: string | null;
    readonly numLayers: number | null;
    readonly lastError: string | null;
  };
  readonly layers: SegmentLayers;
}

export type SegmentSetQuery = { readonly setId: string } | { readonly sourceImageId: string };

/** A lost connection is often back by then. */
const RETRY_DELAY_MS = 1000;

/** With these statuses, the service has no such set. After all others, it may still have one. */
const MISSING_STATUSES: readonly number[] = [400, 404];

/** Thrown when the service has no such set. */
export class MissingSegmentSet extends Error {}

/**
 * Rejects with `message` when the service returns no set. Failed requests are repeated once because users who don't see
 * their layers would pay for them again.
 */
export async function loadSegmentSet(
  ...request: [query: SegmentSetQuery, account: AccountScope, message: string]
): Promise<SegmentSetRecord> {
  try {
    return await requestSegmentSet(...request);
  } catch (error) {
    if (error instanceof MissingSegmentSet) throw error;
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    return requestSegmentSet(...request);
  }
}

async function requestSegmentSet(
  query: SegmentSetQuery,
  { expectedNamespace }: AccountScope,
  message: string,
): Promise<SegmentSetRecord> {
  const response = await universalFetch(`/api/ai/segment-set?${new URLSearchParams(query)}`, {
    cache: 'no-store',
    expectedNamespace,
  });
  if (!response.ok && !MISSING_STATUSES.includes(response.status)) throw new Error(message);
  const record = response.ok ? parseSegmentSet(await response.json()) : null;
  if (!record) throw new MissingSegmentSet(message);
  return record;
}

function parseSegmentSet(body: unknown): SegmentSetRecord | null {
  if (!isRecord(body) || !isRecord(body.set)) return null;
  const { id, status, predictionId, jobId, numLayers, lastError } = body.set;
  if (typeof id !== 'string' || typeof status !== 'string') return null;
  return {
    set: {
      id,
      status,
      predictionId: nonEmptyTextOrNull(predictionId),
      jobId: nonEmptyTextOrNull(jobId),
      numLayers: numberOrNull(numLayers),
      lastError: nonEmptyTextOrNull(lastError),
    },
    layers: (Array.isArray(body.layers) ? body.layers : []).flatMap((layer) => parseLayer(layer) ?? []),
  };
}

function parseLayer(layer: unknown): SegmentLayerRecord | null {
  if (!isRecord(layer)) return null;
  const { id, layerIdx, displayOrder, imageUrl, imageR2Key, isDeleted, label } = layer;
  if (typeof id !== 'string' || typeof imageUrl !== 'string' || typeof layerIdx !== 'number') return null;
  return {
    id,
    layerIdx,
    displayOrder: typeof displayOrder === 'number' ? displayOrder : layerIdx,
    imageUrl,
    imageR2Key: toText(imageR2Key),
    isDeleted: isDeleted === true,
    label: nonEmptyText(label),
  };
}

/** Never rejects, because the next change sends all layers again. */
export async function persistSegmentLayers(
  setId: string,
  layers: SegmentLayers,
  { expectedNamespace }: AccountScope,
): Promise<void> {
  const layerUpdates = layers.map(({ id, displayOrder, isDeleted }) => ({ layerId: id, displayOrder, isDeleted }));
  try {
    const response = await universalFetch(`/api/ai/segment-set?${new URLSearchParams({ setId })}`, {
      method: 'PATCH',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ layerUpdates }),
      expectedNamespace,
    });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
  } catch (error) {
    console.error('Failed to persist layer updates:', error);
  }
}

export interface SegmentComposite {
  readonly imageId: string;
  readonly imageUrl: string;
  readonly displayName: string | null;
}

export async function storeSegmentComposite(
  image: Blob,
  setId: string,
  layerIds: readonly string[],
  { expectedNamespace }: AccountScope,
): Promise<SegmentComposite> {
  const body = new FormData();
  body.append('image', image, `composite-${Date.now()}.png`);
  body.append('setId', setId);
  body.append('layerIds', JSON.stringify(layerIds));
  const response = await universalFetch('/api/ai/segment-composite', { method: 'POST', body, expectedNamespace });
  const fields = await readFields(response);
  const { imageId, imageUrl, displayName } = fields;
  if (!response.ok || typeof imageId !== 'string' || typeof imageUrl !== 'string') {
    throw new Error(readRefusal(fields) ?? 'Failed to save composite');
  }
  return { imageId, imageUrl, displayName: nonEmptyTextOrNull(displayName) };
}
