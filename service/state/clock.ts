/** Moments never repeat, so that what was made later also sorts as newer. */
let lastMoment = 0;

export function nextMoment(): number {
  lastMoment = Math.max(Date.now(), lastMoment + 1);
  return lastMoment;
}

export const DAY_MS = 24 * 60 * 60 * 1000;

/** The one form in which times are sent. */
export const toTime = (moment: number): string => new Date(moment).toISOString();

export const toTimeOrNull = (moment: number | null): string | null => (moment === null ? null : toTime(moment));
