// The local store with a large library: 20,000 materials and 5,000 history entries.
import { createHash, randomBytes } from 'node:crypto';
import { mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopStore } from '@/desktop/main/store/desktop-store';
import { openTestStore, removeTestStores } from '@/desktop/main/testing/test-store';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';

const MATERIALS = 20_000;
const HISTORY_ENTRIES = 5_000;
const IMPORTS = 100;
const IMPORT_BYTES = 1_000_000;

export async function run(): Promise<void> {
  const store = await openTestStore();
  try {
    await fillLibrary(store);
    // The remainder keeps each index within the copied rows: 20,005 becomes `mat_5`.
    const id = (index: number) => `mat_${index % MATERIALS}`;
    report('material by id', 5, (index) => store.getMaterialById(id(index)));
    // Only even rows have a cloud id. Doubling the index, with an even number of materials, always
    // hits one: 18,463 becomes 36,926 and then `cloud_16926`.
    report('material by cloud id', 5, (index) => store.getMaterialByRemoteId(`cloud_${(index * 2) % MATERIALS}`));
    report('touch', 5, (index) => store.touchMaterial(id(index)));
    report('status', 5, () => store.getStatus(null));
    report('ten newest materials', null, () => store.selectMaterials({ limit: 10 }));
    report('all materials', null, () => store.listMaterials());
    report('500 history entries', null, () => store.listHistory(500));
    report('history entry of a new export', null, (index) => record(store, `export ${index}`));
    // Deletions and imports come last because they change the library, so the calls above run on
    // the full one.
    await reportDeletions(store);
    await reportImports(store);
  } finally {
    removeTestStores();
  }
}

/**
 * The call must do its work synchronously, because nothing awaits it: a promise would count as
 * found and be timed only until it is returned. A falsy result ends the benchmark, so a lookup
 * that misses can't pass as a fast one. The limit is only printed, but it also selects 500 samples
 * instead of 20.
 */
function report(name: string, limit: number | null, call: (index: number) => unknown): void {
  const times = Array.from({ length: limit ? 500 : 20 }, (_, index) => {
    const start = performance.now();
    // Steps of 37 spread the samples over the library: 500 calls reach from 0 to 18,463.
    if (!call(index * 37)) throw new Error(`${name}: nothing found`);
    return performance.now() - start;
  });
  console.log(`  ${name}: ${median(times).toFixed(2)} ms at the median${limit ? ` (at most ${limit} ms)` : ''}`);
}

/**
 * Expects an even number of times, as the index is a fraction otherwise and the result 0. Of 20
 * times it takes the eleventh smallest, the upper of the two in the middle.
 */
const median = (times: readonly number[]): number => times.toSorted((a, b) => a - b)[times.length / 2] ?? 0;

/** Creates one material and one history entry through the store, then copies their rows within the database. */
async function fillLibrary(store: DesktopStore): Promise<void> {
  const material = await store.importMaterialBytes(randomBytes(100), {
    fileName: 'icon.png',
    generationMeta: {
      userDescription: 'A paper plane over a hill',
      usage: 'app-icon',
      subUsage: null,
      styles: ['flat'],
    },
  });
  // 15,000 random bytes become 20,000 base64 characters, which every copied entry then carries as
  // its preview.
  const entry = record(store, 'first', randomBytes(15_000).toString('base64'));
  // Yields the numbers from 0 to `count - 1`, one row each, so a count of 3 gives 0, 1 and 2.
  const numbers = (count: number) =>
    `WITH RECURSIVE numbers (n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers WHERE n + 1 < ${count})`;
  copyRow(store, 'materials', material.id, numbers(MATERIALS), {
    id: "'mat_' || n",
    hash: 'lower(hex(randomblob(32)))',
    remote_id: "iif(n % 2, NULL, 'cloud_' || n)",
    last_used_at: 'last_used_at - n * 1000',
  });
  // Entry n refers to material n in both the snapshot and the column, so the first 5,000 materials
  // have one copied entry each.
  copyRow(store, 'history', entry.id, numbers(HISTORY_ENTRIES), {
    id: "'hist_' || n",
    created_at: 'created_at - n * 1000',
    snapshot_json: "json_set(snapshot_json, '$.currentSourceImageId', 'mat_' || n)",
    source_material_id: "'mat_' || n",
  });
}

/**
 * Inserts one copy of the row for each number, and keeps the original. The changes map a column to
 * an SQL expression that may use `n`, so text needs its own quotes within the string. Columns that
 * aren't named there select themselves, which copies their value. The arrays join with commas when
 * put into the statement.
 */
function copyRow(
  store: DesktopStore,
  table: string,
  id: string,
  numbers: string,
  changes: Record<string, string>,
): void {
  const columns = store.db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table);
  const values = columns.map((column) => changes[column] ?? column);
  store.db.exec(
    `INSERT INTO ${table} (${columns}) ${numbers} SELECT ${values} FROM numbers, ${table} WHERE id = '${id}'`,
  );
}

const record = (store: DesktopStore, name: string, preview: string | null = null) =>
  store.createHistorySnapshot(
    name,
    {
      processingOptions: createDefaultProcessingOptions(),
      selectedPresets: ['ios', 'android'],
      selectedSizes: { ios: ['AppIcon-60@2x.png', 'AppIcon-60@3x.png'], android: [name] },
      customSizes: {},
      currentSourceImageUrl: null,
      currentSourceImageId: null,
      currentAiImageId: null,
    },
    null,
    preview,
  );

async function reportDeletions(store: DesktopStore): Promise<void> {
  const times: number[] = [];
  // Starts at 1, and each of these 20 materials still has its history entry to delete.
  for (let index = 1; index <= 20; index++) times.push(await time(async () => store.deleteMaterial(`mat_${index}`)));
  console.log(`  deletion of a material with its history: ${median(times).toFixed(2)} ms at the median`);
}

async function reportImports(store: DesktopStore): Promise<void> {
  // All images exist before the first timing, and both ways get the same bytes.
  const images = Array.from({ length: IMPORTS }, () => randomBytes(IMPORT_BYTES));
  // Lies within the store's data folder, so that the plain files are written beside those of the
  // store.
  const folder = join(store.userDataPath, 'plain');
  await mkdir(folder);
  let plain = 0;
  let imports = 0;
  // The two alternate because the load of the disk varies.
  for (const [index, bytes] of images.entries()) {
    plain += await time(() => writePlain(join(folder, `${index}.png`), bytes));
    imports += await time(() => store.importMaterialBytes(bytes, { fileName: `${index}.png` }));
  }
  console.log(`  ${IMPORTS} imports of 1 MB: ${imports.toFixed(0)} ms`);
  console.log(`  the same files written, synced and hashed: ${plain.toFixed(0)} ms`);
  console.log(`  ratio: ${(imports / plain).toFixed(2)} (at most 2)`);
}

async function writePlain(path: string, bytes: Uint8Array): Promise<void> {
  // The digest is dropped, as only the time to compute it counts.
  createHash('sha256').update(bytes).digest('hex');
  const file = await open(path, 'w');
  await file.writeFile(bytes);
  // Waits until the data has reached the disk, without which the plain way would mostly time the
  // system's write cache.
  await file.sync();
  await file.close();
}

/**
 * Awaits the step, unlike `report`, so it suits asynchronous work.
 */
async function time(step: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await step();
  return performance.now() - start;
}
