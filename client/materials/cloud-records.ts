/** Shared code for importing records of the cloud. */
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

/** Converts a date, its text, or a number of (milli)seconds to milliseconds since 1970. Null when unreadable. */
export function normalizeTimestampMs(value: unknown): number | null {
  if (typeof value === 'number') return fromNumber(value);
  if (value instanceof Date) return finiteOrNull(value.getTime());
  if (typeof value !== 'string' || value.trim() === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? fromNumber(number) : finiteOrNull(Date.parse(value));
}

/** Picks the details that are stored with a material. Null values are kept, and only absent fields left out. */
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
