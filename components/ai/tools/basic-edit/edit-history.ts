import { type BasicEditAdjustments, isAdjusted } from '@/lib/image-tools/adjustments';
import { measureStrips, type StripImage } from '@/lib/image-tools/strip-image';

export interface BasicEditHistoryEntry {
  readonly imageData: StripImage;
  readonly adjustments: BasicEditAdjustments;
}

export interface StepHistory<Entry> {
  readonly entries: readonly Entry[];
  /** -1 when empty. */
  readonly index: number;
}

/** Has at least one entry once the image has loaded. */
export type EditHistory = StepHistory<BasicEditHistoryEntry>;

export const NO_HISTORY: EditHistory = { entries: [], index: -1 };

const MAX_ENTRIES = 50;
const MAX_BYTES = 536_870_912;

/**
 * Adds an entry after the current one, and drops all that followed. Also drops the oldest entries when there are too
 * many, or when they take too much memory. `initial` and the new entry don't count towards that.
 */
export function recordEntry(
  { entries, index }: EditHistory,
  entry: BasicEditHistoryEntry,
  initial: StripImage,
  maxBytes = MAX_BYTES,
): EditHistory {
  const kept = [...entries.slice(0, index + 1), entry].slice(-MAX_ENTRIES);
  const held = [initial, entry.imageData];
  while (
    measureStrips(
      kept.map(({ imageData }) => imageData),
      held,
    ) > maxBytes
  )
    kept.shift();
  return { entries: kept, index: kept.length - 1 };
}

/** The history one step further back (-1) or forward (1), or null at its end. */
export function stepThrough<Entry>({ entries, index }: StepHistory<Entry>, step: -1 | 1): StepHistory<Entry> | null {
  return entries[index + step] ? { entries, index: index + step } : null;
}

/**
 * Whether the current entry is the unchanged image. The first entry may be an edited one because old ones are dropped.
 */
export function isAtStart({ entries, index }: EditHistory, initial: StripImage): boolean {
  const first = entries[0];
  return index === 0 && first?.imageData === initial && !isAdjusted(first.adjustments);
}
