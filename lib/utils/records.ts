/** True for objects, but not for arrays. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

// These read a field of unknown type. Their names say what they return when it is missing or of another type.

export const isNonEmptyText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** False for text that is only white space. */
export const isNonBlankText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export const toText = (value: unknown): string => (typeof value === 'string' ? value : '');

export const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

export const textOrUndefined = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** Also undefined for an empty text. */
export const nonEmptyText = (value: unknown): string | undefined => (isNonEmptyText(value) ? value : undefined);

/** Also null for an empty text. */
export const nonEmptyTextOrNull = (value: unknown): string | null => (isNonEmptyText(value) ? value : null);

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

export const toNumber = (value: unknown): number => (isNumber(value) ? value : 0);

export const numberOrNull = (value: unknown): number | null => (isNumber(value) ? value : null);

export const numberOrUndefined = (value: unknown): number | undefined => (isNumber(value) ? value : undefined);
