/** True for plain records, as JSON objects are; lists aren't among them. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

// What a field holds, by what stands for one that is missing or of another kind.

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Blanks alone say nothing. */
export const isSayingText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export const toText = (value: unknown): string => (typeof value === 'string' ? value : '');

export const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

export const textOrUndefined = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** An empty text counts as none. */
export const filledText = (value: unknown): string | undefined => (isFilledText(value) ? value : undefined);

/** An empty text counts as none. */
export const filledTextOrNull = (value: unknown): string | null => (isFilledText(value) ? value : null);

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

export const toNumber = (value: unknown): number => (isNumber(value) ? value : 0);

export const numberOrNull = (value: unknown): number | null => (isNumber(value) ? value : null);

export const numberOrUndefined = (value: unknown): number | undefined => (isNumber(value) ? value : undefined);
