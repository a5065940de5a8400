/** What every importer of the cloud's records needs. */
import type { MaterialDetails } from '@/desktop/shared/materials';

const DETAIL_FIELDS = [
  'prompt',
  'negativePrompt',
  'model',
  'provider',
  'metadata',
  'editSetId',
  'iterationIdx',
  'sourceImageUrl',
  'thumbnailUrl',
] as const;

/** Smaller numbers are seconds: as milliseconds they would lie in early 1970. */
const LEAST_MILLISECONDS = 10_000_000_000;

/** Milliseconds since 1970 of a date, of its text, or of a number of seconds or milliseconds; null when unreadable. */
export function normalizeTimestampMs(value: unknown): number | null {
  if (typeof value === 'number') return fromNumber(value);
  if (value instanceof Date) return finiteOrNull(value.getTime());
  if (typeof value !== 'string' || value.trim() === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? fromNumber(number) : finiteOrNull(Date.parse(value));
}

/** The facts about a material that are kept with it. Null is one of them: only absent fields are left out. */
export function pickMaterialDetails(record: object): MaterialDetails {
  const fields = new Map<string, unknown>(Object.entries(record));
  return Object.fromEntries(
    DETAIL_FIELDS.filter((name) => fields.get(name) !== undefined).map((name) => [name, fields.get(name)]),
  );
}

function fromNumber(value: number): number | null {
  return finiteOrNull(value < LEAST_MILLISECONDS ? value * 1000 : value);
}

function finiteOrNull(value: number): number | null {
  return Number.isFinite(value) ? value : null;
}
