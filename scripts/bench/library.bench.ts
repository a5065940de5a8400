// Opens, scrolls, searches and empties the materials library with 10,000 images, in the built application.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import type { DesktopStore } from '@/desktop/main/store/desktop-store';
import { openTestStore } from '@/desktop/main/testing/test-store';
import { startScreen } from '../../desktop/shell/testing/screen';
import { endApps, startApp } from '../../e2e/app';
import { buildPageScript } from '../../e2e/page-script';
import { enterAsGuest } from '../../e2e/user';

/**
 * Fills a store in a temporary folder, starts the application on it, and measures through
 * functions that the page script offers as `probe`. The steps share one running application and
 * build on each other: the library stays open after its last opening, and the deletion and the
 * plain list come last because they remove what the other steps need.
 */
const MATERIALS = 10_000;
/** The number of distinct image files, which all materials share. */
const FILES = 200;
const SIDE = 1024;
const OPENINGS = 5;

export async function run(): Promise<void> {
  const endScreen = await startScreen();
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-bench-'));
  try {
    const store = await openTestStore(folder);
    await fillLibrary(store);
    // The application works on the same folder, so this store is closed before it starts.
    store.close();
    const page = await startApp({ folder }).page();
    await page.evaluate(await buildPageScript('scripts/bench/library.page.ts'));
    await enterAsGuest(page);
    // The application still has work of its own to do after its start.
    await page.waitForTimeout(3000);

    const openings: number[] = [];
    for (let opening = 0; opening < OPENINGS; opening++) {
      openings.push(await page.evaluate<number>('probe.timeOpening()'));
      // The last opening is not closed, because the steps that follow work in the open library.
      if (opening < OPENINGS - 1) await close(page);
    }
    console.log(
      `  first images    ${median(openings.slice(1)).toFixed(0)} ms (goal 300; first time ${openings[0]?.toFixed(0)})`,
    );
    await page.getByRole('tab', { name: `All ${MATERIALS.toLocaleString('en-US')}` }).waitFor();
    await page.waitForTimeout(1000);
    await reportScrolling(page);
    console.log(
      `  search          ${(await page.evaluate<number>('probe.timeTyping()')).toFixed(0)} ms from a letter to what it finds`,
    );
    // Clears what `timeTyping` left in the field, so that the deletion starts from the whole
    // library again.
    await page.getByRole('searchbox').fill('');
    await page.waitForTimeout(1000);
    const [selection, deletion, seconds] = await page.evaluate<readonly number[]>('probe.timeDeletion()');
    console.log(
      `  deleting all    ${seconds?.toFixed(1)} s (goal 30), pauses ${deletion?.toFixed(0)} ms (goal 100), of the selection ${selection?.toFixed(0)} ms`,
    );
    await page.evaluate('probe.showPlainImages()');
    console.log(`  plain images    ${await measureFrames(page)}: what this machine can do at best`);
  } finally {
    // Runs even when a step fails. The application ends before its folder is removed, since it may
    // still have files open there.
    await endApps();
    rmSync(folder, { recursive: true, force: true });
    await endScreen();
  }
}

async function fillLibrary(store: DesktopStore): Promise<void> {
  for (let index = 0; index < FILES; index++) {
    // The factors are odd, so modulo 256 no channel repeats a value within 200 files, and each
    // file gets a colour of its own.
    const colour = { r: (index * 37) % 256, g: (index * 91) % 256, b: (index * 53) % 256 };
    const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const;
    const image = sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: colour, noise } }).tint(colour);
    const bytes = new Uint8Array(await image.png({ compressionLevel: 1 }).toBuffer());
    await store.importMaterialBytes(bytes, { fileName: `image-${index}.png` });
  }
  // Reads the column names from the database and replaces only those listed below. The others are
  // copied from the source row, so a column added to the table needs no change here unless its
  // values must be unique.
  const columns = store.db.prepare<[], string>("SELECT name FROM pragma_table_info('materials')").pluck().all();
  const changes: Readonly<Record<string, string>> = {
    id: "'mat_' || n",
    hash: 'lower(hex(randomblob(32)))',
    display_name: "'Image ' || n",
    original_name: "'image-' || n || '.png'",
    created_at: 'created_at - n * 60000',
  };
  const values = columns.map((column) => changes[column] ?? column);
  // Adds the remaining 9,800 rows without importing more files. Row n copies the material whose
  // rowid is n % 200 + 1, so n = 199 copies rowid 200 and n = 200 starts over at rowid 1. This
  // counts on the imports having the rowids 1 to 200. The arrays turn into comma-separated lists
  // in the template, with columns and values in the same order.
  store.db.exec(`
    INSERT INTO materials (${columns})
    WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${MATERIALS - FILES})
    SELECT ${values} FROM numbers JOIN materials ON materials.rowid = n % ${FILES} + 1`);
}

async function close(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  // The closed library drops its lists only after a moment.
  await page.waitForTimeout(1000);
}

async function reportScrolling(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const measureHeap = async () => {
    // Collecting garbage first leaves only what is still in use, so the readings before and after
    // scrolling can be compared.
    await session.send('HeapProfiler.collectGarbage');
    const { usedSize } = await session.send('Runtime.getHeapUsage');
    return usedSize / 2 ** 20;
  };
  const before = await measureHeap();
  console.log(`  scrolling       ${await measureFrames(page)}`);
  console.log(`  memory          ${before.toFixed(0)} MB before, ${(await measureHeap()).toFixed(0)} MB after it`);
}

async function measureFrames(page: Page): Promise<string> {
  const still = await page.evaluate<number>('probe.countFrames(0)');
  const slow = await page.evaluate<number>('probe.countFrames(20)');
  const fast = await page.evaluate<number>('probe.countFrames(1000)');
  return `${slow.toFixed(0)} frames a second, ${fast.toFixed(0)} in flight (still: ${still.toFixed(0)})`;
}

/**
 * Sorts a copy. With an even count it takes the upper of the two middle values: of four openings,
 * the third smallest. An empty list gives NaN.
 */
function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
