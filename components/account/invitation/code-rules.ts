/** Validates the input for reusable codes, and formats their dates. */

export const CODE_LENGTH = 8;

/** An empty code is valid: the service then generates one. */
export const isCustomCodeValid = (code: string): boolean => /^([A-Za-z0-9]{8})?$/.test(code.trim());

/** Reads the number at the start of the text. Null, which means no limit, for 0 and for any other text. */
export const readMaxUses = (text: string): number | null => Number(/^\s*(\d+)/.exec(text)?.[1]) || null;

const dateFormat = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric', year: 'numeric' });

export function formatCreationDate(time: string | number | null): string {
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '—' : dateFormat.format(date);
}
