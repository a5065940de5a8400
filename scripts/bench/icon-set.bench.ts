// Loads, traces and exports a set of 208 icons: thirteen single-colour sheets.
import type { IconSetCropSheet } from '@/lib/icon-set/crops';
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { drawIconSheet } from '@/service/images/icon-sheet';
import type { PageTime } from './pack-time';
import { openPage } from './page';

/**
 * Draws sheets of icons in Node, hands them to a page, and prints how long loading, tracing and
 * exporting take there, with the longest pause of each. `loadSet` has to come first, since the
 * page keeps the loaded set for the later steps.
 */
const NAMES = 'home search user mail star heart camera calendar bell lock map sun moon cloud car book'.split(' ');
const SHEETS = 13;
const TRACED_IN_TURN = 10;

export async function run(): Promise<void> {
  const sheets = await Promise.all(Array.from({ length: SHEETS }, (_, index) => makeSheet(index)));
  const count = SHEETS * NAMES.length;
  const page = await openPage('scripts/bench/icon-set.page.ts');
  console.log(`  ${count} icons loaded         ${describe(await page.run('loadSet', sheets))}`);
  await page.run('traceSet'); // starts the workers
  const all = await page.run<PageTime>('traceSet');
  const inTurn = await page.run<PageTime>('traceInTurn', TRACED_IN_TURN);
  // Scales the time of the ten icons up to the whole set before comparing. If ten take 500 ms and
  // all 208 take 2,600 ms, the gain is 500 * 208 / 10 / 2,600 = 4.
  const gain = (inTurn.milliseconds * count) / TRACED_IN_TURN / all.milliseconds;
  console.log(`  traced                  ${describe(all)}, ${gain.toFixed(1)} times as fast as one after the other`);
  for (const format of ['svg', 'font', 'png', 'sprite-png', 'sprite-svg', 'avif']) {
    console.log(`  exported as ${format.padEnd(12)}${describe(await page.run('exportSet', format))}`);
  }
  await page.close();
}

/**
 * The index keeps the sheets apart: with 16 names to a sheet, index 2 gives the icons `home 2` to
 * `book 2` and the offset 32 of 208.
 */
async function makeSheet(index: number): Promise<IconSetCropSheet> {
  const iconSet: IconSetSpec = {
    version: 1,
    name: 'Benchmark',
    icons: NAMES.map((name) => `${name} ${index}`),
    appearance: 'monochrome',
    batch: { id: 'set', offset: index * NAMES.length, total: SHEETS * NAMES.length },
  };
  const { bytes, mimeType } = await drawIconSheet(iconSet);
  const url = `data:${mimeType};base64,${Buffer.from(bytes).toString('base64')}`;
  return { id: `sheet-${index}`, url, generationMeta: { iconSet } };
}

function describe({ milliseconds, pause }: PageTime): string {
  return `${milliseconds.toFixed(0)} ms, longest pause ${pause.toFixed(0)} ms (goal 100)`;
}
