/** How a job can end, as those who wait for it tell them apart. */
export type JobEnd = 'completed' | 'failed' | 'censored';

/** The states in which nothing more happens to a job or one of its predictions. All others are on their way. */
const FINAL_STATES: ReadonlyMap<string, JobEnd> = new Map([
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['cancelled', 'failed'],
  ['censored', 'censored'],
]);

/** Null while it is still to come. */
export const getJobEnd = (status: unknown): JobEnd | null => FINAL_STATES.get(String(status)) ?? null;
