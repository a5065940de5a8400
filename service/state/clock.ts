/** Timestamps are unique and ascending, so that records sort in the order of their creation. */
let lastMoment = 0;

export function nextMoment(): number {
  lastMoment = Math.max(Date.now(), lastMoment + 1);
  return lastMoment;
}

export const DAY_MS = 24 * 60 * 60 * 1000;

/** The format of all times in responses. */
export const toTime = (moment: number): string => new Date(moment).toISOString();

export const toTimeOrNull = (moment: number | null): string | null => (moment === null ? null : toTime(moment));
