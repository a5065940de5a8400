// The service lists running, finished and failed jobs, but not blocked ones, which it doesn't refund either. Without
// the ids recorded here, users who were offline when an image was blocked would wait for it forever.
import { getJobEnd } from '@/lib/operations/job-states';
import type { AccountScope } from '../account/account-scope';
import { readNote, writeNote } from '../page/notes';
import { showContentBlocked } from './failed-jobs';
import { parsePredictions, requestPredictions } from './prediction-records';

/** Holds the ids of predictions whose end the user hasn't seen yet. */
const NOTE = 'awaited-generations';

type Ids = readonly string[];

/** Changes run one after another, so that each blocked image is reported once. */
let lastChange: Promise<unknown> = Promise.resolve();

function change({ expectedNamespace }: AccountScope, update: (ids: Ids) => Ids | Promise<Ids>): void {
  const store = async () => {
    const text = await readNote(expectedNamespace, NOTE);
    const ids = await update(JSON.parse(text ?? '[]')); // written by this function
    const changed = ids.length > 0 ? JSON.stringify(ids) : null;
    if (changed !== text) await writeNote(expectedNamespace, NOTE, changed);
  };
  lastChange = lastChange
    .then(store)
    .catch((error) => console.warn('Failed to update the record of pending generations:', error));
}

export const trackPredictions = (added: Ids, account: AccountScope): void =>
  change(account, (ids) => [...new Set([...ids, ...added])]);

export const markPredictionSeen = (seenId: string, account: AccountScope): void =>
  change(account, (ids) => ids.filter((id) => id !== seenId));

/** Called with the running predictions each time the service has listed them. */
export const reportUnseenBlocks = (running: Ids, account: AccountScope): void =>
  change(account, async (ids) => {
    const ended = ids.filter((id) => !running.includes(id));
    if (ended.length === 0) return running;
    const response = await requestPredictions(ended, account.expectedNamespace);
    if (!response.ok || !account.isCurrent()) return ids;
    const predictions = parsePredictions(await response.json());
    if (predictions.some(({ status }) => getJobEnd(status) === 'censored')) showContentBlocked();
    return running;
  });
