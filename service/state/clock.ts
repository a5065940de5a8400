/** Timestamps are unique and ascending, so that records sort in the order of their creation. */
let lastTimestamp = 0;

export function nextTimestamp(): number {
  lastTimestamp = Math.max(Date.now(), lastTimestamp + 1);
  return lastTimestamp;
}

export const DAY_MS = 24 * 60 * 60 * 1000;

/** The format of all times in responses. */
export const toIsoTime = (timestamp: number): string => new Date(timestamp).toISOString();

export const toIsoTimeOrNull = (timestamp: number | null): string | null =>
  timestamp === null ? null : toIsoTime(timestamp);
