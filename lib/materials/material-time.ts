import type { MaterialTime } from './library-items';

/** Smaller numbers are seconds: as milliseconds they would lie in early 1970. */
const LEAST_MILLISECONDS = 10_000_000_000;

export const toMilliseconds = (time: number): number => (time < LEAST_MILLISECONDS ? time * 1000 : time);

/** Milliseconds since 1970; 0 for no time and for what is none. */
export function materialTimeMs(time: MaterialTime | null | undefined): number {
  if (typeof time === 'number') return toMilliseconds(time) || 0;
  if (!time) return 0;
  if (time instanceof Date) return time.getTime() || 0;
  return Date.parse(time) || toMilliseconds(Number(time)) || 0;
}
