import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isRecord, toText } from '@/lib/utils/records';

/** A version of the image. */
export interface AiEditIteration {
  /** The service's id, `ORIGINAL_ID`, or a local placeholder while the job is running. */
  readonly id: string;
  /** Empty for a placeholder. */
  readonly url: string;
  /** 0 for the source image, 1 and up for edits. */
  readonly iterationIdx?: number;
  /** Set for the source image: exactly one entry, the last. */
  readonly isOriginal?: boolean;
  /** Set while the job is running. */
  readonly isPlaceholder?: boolean;
  readonly isFailed?: boolean;
  /** Blocked by the service's safety filter. */
  readonly isCensored?: boolean;
  readonly jobId?: string;
}

/** Newest first. */
export type AiEditIterations = readonly AiEditIteration[];

/** The id of the source image until the service has one for it. As a selection, it always means the source image. */
export const ORIGINAL_ID = 'original';

export const createSourceEntry = (url: string): AiEditIteration => ({
  id: ORIGINAL_ID,
  url,
  iterationIdx: 0,
  isOriginal: true,
});

export const findSource = (iterations: AiEditIterations) => iterations.find(({ isOriginal }) => isOriginal);

export const findIteration = (iterations: AiEditIterations, id: string) =>
  id === ORIGINAL_ID ? findSource(iterations) : iterations.find((entry) => entry.id === id);

/** Whether the entry is a finished edit. */
export const isResult = ({ isOriginal, isPlaceholder, isFailed }: AiEditIteration): boolean =>
  !isOriginal && !isPlaceholder && !isFailed;

/** Loads the finished edits of a set, followed by their source image. Empty when there are none. */
export async function loadEditSetIterations(
  editSetId: string,
  sourceImageUrl: string,
  expectedNamespace: StorageNamespace,
): Promise<AiEditIterations> {
  const response = await universalFetch(`/api/ai/edit-set?${new URLSearchParams({ editSetId })}`, {
    cache: 'no-store',
    expectedNamespace,
  });
  const body: unknown = response.ok ? await response.json() : null;
  const listed = isRecord(body) && Array.isArray(body.iterations) ? body.iterations : [];
  const records = listed.flatMap((entry) => parseRecord(entry) ?? []);
  if (records.length === 0) return [];
  const source = records.find(({ index }) => index === 0);
  const edits = records.filter(({ index }) => index > 0).sort((a, b) => b.index - a.index);
  return [
    ...edits.map(({ id, imageUrl: url, index: iterationIdx }) => ({ id, url, iterationIdx })),
    {
      ...createSourceEntry(source?.imageUrl || source?.sourceImageUrl || sourceImageUrl),
      ...(source && { id: source.id }),
    },
  ];
}

function parseRecord(value: unknown) {
  if (!isRecord(value)) return null;
  const { id, iterationIdx, imageUrl, sourceImageUrl } = value;
  if (typeof id !== 'string' || !id) return null;
  return {
    id,
    index: typeof iterationIdx === 'number' ? iterationIdx : Number.NaN,
    imageUrl: toText(imageUrl),
    sourceImageUrl: toText(sourceImageUrl),
  };
}
