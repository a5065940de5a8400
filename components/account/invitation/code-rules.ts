/** What a person may ask of a reusable code, and how a code's facts are written. */

export const CODE_LENGTH = 8;

/** Empty: the service makes one. */
export const isCustomCodeValid = (code: string): boolean => /^([A-Za-z0-9]{8})?$/.test(code.trim());

/** The number that the text begins with. Null, for no limit, without one and for 0. */
export const readMaxUses = (text: string): number | null => Number(/^\s*(\d+)/.exec(text)?.[1]) || null;

const dateFormat = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric', year: 'numeric' });

export function formatCreationDate(time: string | number | null): string {
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '—' : dateFormat.format(date);
}
