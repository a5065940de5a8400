import type { MaterialTime } from './library-items';

/** Smaller numbers are seconds: in milliseconds, they would be dates in early 1970. */
const MIN_MILLISECONDS = 10_000_000_000;

export const toMilliseconds = (time: number): number => (time < MIN_MILLISECONDS ? time * 1000 : time);

/** Returns milliseconds since 1970, or 0 for a missing or invalid time. */
export function materialTimeMs(time: MaterialTime | null | undefined): number {
  if (typeof time === 'number') return toMilliseconds(time) || 0;
  if (!time) return 0;
  if (time instanceof Date) return time.getTime() || 0;
  return Date.parse(time) || toMilliseconds(Number(time)) || 0;
}
