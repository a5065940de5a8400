/** What every importer of the cloud's records needs. */
import type { MaterialDetails } from '@/desktop/shared/materials';
import { toMilliseconds } from '@/lib/materials/material-time';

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

const fromNumber = (value: number) => finiteOrNull(toMilliseconds(value));

function finiteOrNull(value: number): number | null {
  return Number.isFinite(value) ? value : null;
}
