/** Queues orders that change a set, because agents place several at once. Versions include only what exists by then. */
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { parseAiResultsPage } from '../ai/prediction-records';
import { readSheetPage } from './load-sheets';
import { IconSetProblem } from './problem';
import type { IconSetSheet } from './sheets';

let lastVersion: Promise<unknown> = Promise.resolve();
let allOrders: Promise<unknown> = Promise.resolve();

/** Orders a new version after all earlier orders. `order` gets the sheets still being drawn, including theirs. */
export function orderVersion<Result>(
  userId: string | null,
  signal: AbortSignal,
  order: (pending: readonly IconSetSpec[]) => Promise<Result>,
): Promise<Result> {
  const turn = allOrders.then(async () => order(await listPendingSheets(userId, signal)));
  lastVersion = turn.catch(() => {});
  allOrders = lastVersion;
  return turn;
}

/**
 * Orders a new image of an icon. It waits only for earlier versions, because an agent's client gives up after a minute.
 */
export function orderReplacement<Result>(
  sheets: readonly IconSetSheet[],
  userId: string | null,
  signal: AbortSignal,
  order: () => Promise<Result>,
): Promise<Result> {
  const turn = lastVersion.then(async () => {
    await assertNotRevised(sheets, userId, signal);
    return order();
  });
  allOrders = Promise.all([allOrders, turn.catch(() => {})]);
  return turn;
}

/** Throws while a new version is being made that would keep an icon's old image, which all kinds but "all" do. */
export async function assertNotRevised(
  sheets: readonly IconSetSheet[],
  userId: string | null,
  signal: AbortSignal,
): Promise<void> {
  const pending = await listPendingSheets(userId, signal);
  const isRevised = pending.some(
    ({ revision }) => revision?.kind !== 'all' && sheets.some(({ id }) => id === revision?.sourceId),
  );
  if (isRevised) throw new IconSetProblem('beingRevised');
}

async function listPendingSheets(userId: string | null, signal: AbortSignal): Promise<readonly IconSetSpec[]> {
  if (!userId) return [];
  const { body } = await readSheetPage(new URLSearchParams({ workspace: 'iconset', limit: '1' }), userId, signal);
  const { activePredictions } = parseAiResultsPage(body);
  return (activePredictions ?? []).flatMap(({ generationMeta }) => generationMeta?.iconSet ?? []);
}
