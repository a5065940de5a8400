/** Orders that change a set. A new version takes along what is there when it is ordered, and nothing that comes later. */
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { parseAiResultsPage } from '../ai/prediction-records';
import { readSheetPage } from './load-sheets';
import { IconSetProblem } from './problem';
import type { IconSetSheet } from './sheets';

let last: Promise<unknown> = Promise.resolve();

/** Agents order several at once. Each gets to know which sheets are being drawn, those of the order before included. */
export function orderInTurn<Answer>(
  userId: string | null,
  signal: AbortSignal,
  order: (drawn: readonly IconSetSpec[]) => Promise<Answer>,
): Promise<Answer> {
  const turn = last.then(async () => order(userId ? await listDrawnSheets(userId, signal) : []));
  last = turn.catch(() => {});
  return turn;
}

/**
 * Orders a new picture for the set of these sheets. A version of it that is being made would keep the old one, unless
 * it has all icons drawn anew.
 */
export const orderReplacement = <Answer>(
  sheets: readonly IconSetSheet[],
  userId: string | null,
  signal: AbortSignal,
  order: () => Promise<Answer>,
): Promise<Answer> =>
  orderInTurn(userId, signal, (drawn) => {
    const isRevised = drawn.some(
      ({ revision }) => revision?.kind !== 'all' && sheets.some(({ id }) => id === revision?.sourceId),
    );
    if (isRevised) throw new IconSetProblem('beingRevised');
    return order();
  });

async function listDrawnSheets(userId: string, signal: AbortSignal): Promise<readonly IconSetSpec[]> {
  const { answer } = await readSheetPage(new URLSearchParams({ workspace: 'iconset', limit: '1' }), userId, signal);
  const { activePredictions } = parseAiResultsPage(answer);
  return (activePredictions ?? []).flatMap(({ generationMeta }) => generationMeta?.iconSet ?? []);
}
