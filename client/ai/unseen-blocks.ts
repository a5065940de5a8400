// The service lists what runs, what it has made and what has failed, but not what it has blocked, and gives nothing back for
// it. Whoever had no page open then, or no connection, would wait for their images for ever.
import { getJobEnd } from '@/lib/operations/job-states';
import type { AccountScope } from '../account/account-scope';
import { readNote, writeNote } from '../page/notes';
import { sayContentBlocked } from './failed-jobs';
import { parsePredictions, requestPredictions } from './prediction-records';

/** The ids of predictions whose end nobody has seen yet. */
const NOTE = 'awaited-generations';

type Ids = readonly string[];

/** Changes take turns, so that each block is told once. */
let lastChange: Promise<unknown> = Promise.resolve();

function change({ expectedNamespace }: AccountScope, work: (ids: Ids) => Ids | Promise<Ids>): void {
  const store = async () => {
    const text = await readNote(expectedNamespace, NOTE);
    const ids = await work(JSON.parse(text ?? '[]')); // written here
    const changed = ids.length > 0 ? JSON.stringify(ids) : null;
    if (changed !== text) await writeNote(expectedNamespace, NOTE, changed);
  };
  lastChange = lastChange.then(store).catch((error) => console.warn('Awaited generations could not be noted:', error));
}

export const noteAwaited = (added: Ids, account: AccountScope): void =>
  change(account, (ids) => [...new Set([...ids, ...added])]);

export const noteSeen = (id: string, account: AccountScope): void =>
  change(account, (ids) => ids.filter((one) => one !== id));

/** To be told what runs, each time that the service has said it. */
export const sayUnseenBlocks = (running: Ids, account: AccountScope): void =>
  change(account, async (ids) => {
    const ended = ids.filter((id) => !running.includes(id));
    if (ended.length === 0) return running;
    const response = await requestPredictions(ended, account.expectedNamespace);
    if (!response.ok || !account.isCurrent()) return ids;
    const predictions = parsePredictions(await response.json());
    if (predictions.some(({ status }) => getJobEnd(status) === 'censored')) sayContentBlocked();
    return running;
  });
