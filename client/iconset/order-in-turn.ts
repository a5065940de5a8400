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

/** A new version of the set that is being made would keep the old picture of an icon, unless it has all drawn anew. */
export function assertIconMayChange(sheets: readonly IconSetSheet[], drawn: readonly IconSetSpec[]): void {
  const isRevised = drawn.some(
    ({ revision }) => revision?.kind !== 'all' && sheets.some(({ id }) => id === revision?.sourceId),
  );
  if (isRevised) throw new IconSetProblem('beingRevised');
}

export async function listDrawnSheets(userId: string, signal: AbortSignal): Promise<readonly IconSetSpec[]> {
  const { answer } = await readSheetPage(new URLSearchParams({ workspace: 'iconset', limit: '1' }), userId, signal);
  const { activePredictions } = parseAiResultsPage(answer);
  return (activePredictions ?? []).flatMap(({ generationMeta }) => generationMeta?.iconSet ?? []);
}
