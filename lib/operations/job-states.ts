export type JobEnd = 'completed' | 'failed' | 'censored';

/** The final states of a job or one of its predictions. In any other state, it is still in progress. */
const FINAL_STATES: ReadonlyMap<string, JobEnd> = new Map([
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['cancelled', 'failed'],
  ['censored', 'censored'],
]);

/** Null while the job is in progress. */
export const getJobEnd = (status: unknown): JobEnd | null => FINAL_STATES.get(String(status)) ?? null;
