import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { setTimeout } from 'node:timers/promises';
import { afterAll, expect, it, vi } from 'vitest';
import type * as killedHost from '../testing/killed-host';
import { DELETABLE_IMAGES, HISTORY_LENGTH } from '../testing/killed-host';
import { createTestFolder, openTestStore, removeTestStores } from '../testing/test-store';

// Each test starts a process that compiles its code first.
vi.setConfig({ testTimeout: 60_000 });
afterAll(removeTestStores);

const LAUNCH = `
  import { runnerImport } from 'vite';
  const [path, work, folder] = process.argv.slice(1);
  const { module } = await runnerImport(path, { configFile: false, resolve: { tsconfigPaths: true } });
  await module[work](folder);`;

/** Kills the process `delay` milliseconds after it has printed `lineCount` lines, and returns all its lines. */
async function killDuring(work: keyof typeof killedHost, folder: string, lineCount: number, delay: number) {
  const args = ['--input-type=module', '-e', LAUNCH, `${import.meta.dirname}/../testing/killed-host.ts`, work, folder];
  const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  const exit = once(child, 'exit');
  const lines: string[] = [];
  for await (const line of createInterface(child.stdout)) {
    lines.push(line);
    if (lines.length === lineCount) setTimeout(delay).then(() => child.kill('SIGKILL'));
  }
  expect(await exit).toEqual([null, 'SIGKILL']);
  return lines;
}

it.concurrent.each([1, 6])('keeps every reported import intact (killed after %i ms)', async (delay) => {
  const folder = createTestFolder();
  const imported = await killDuring('importImages', folder, 10, delay);
  const store = await openTestStore(folder);
  const materials = store.listMaterials();
  expect(materials.map(({ id }) => id)).toEqual(expect.arrayContaining(imported));
  for (const { id, hash } of materials) {
    const bytes = readFileSync(store.getMaterialAssetPath(id) ?? '');
    expect(createHash('sha256').update(bytes).digest('hex')).toBe(hash);
  }
  expect(readdirSync(store.assetsPath).filter((name) => !/^[0-9a-f]{64}\.png$/.test(name))).toEqual([]);
});

it.concurrent.each([0, 4])(
  'deletes an image together with all its records, or not at all (killed after %i ms)',
  async (delay) => {
    const folder = createTestFolder();
    const deleted = await killDuring('deleteImages', folder, 10, delay);
    const store = await openTestStore(folder);
    const left = store.listMaterials();
    for (const id of deleted) expect(store.getMaterialById(id)).toBeNull();
    for (const { id } of left) expect(readFileSync(store.getMaterialAssetPath(id) ?? '')).not.toHaveLength(0);
    const shown = store.listHistory(500).map(({ snapshot }) => snapshot.currentAiImageId);
    expect(shown.sort()).toEqual(left.flatMap(({ id }) => Array(HISTORY_LENGTH).fill(id)).sort());
    const remembered = store.listSyncJobs('', 500).map(({ remoteId }) => remoteId);
    const kept = left.map(({ remoteId }) => remoteId);
    expect([...remembered, ...kept].sort()).toEqual(
      Array.from({ length: DELETABLE_IMAGES }, (_, index) => `cloud_${index}`).sort(),
    );
  },
);

it.concurrent.each([5, 30])('finishes a migration at the next start (killed after %i ms)', async (delay) => {
  const links = 20_000;
  const folder = createTestFolder();
  const old = await openTestStore(folder);
  const { id } = await old.importMaterialBytes(Buffer.from('plane'), { fileName: 'a.png' });
  old.db.exec(`
    DROP INDEX materials_namespace_remote_idx;
    ALTER TABLE materials DROP COLUMN details_json;
    WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${links})
    INSERT INTO material_remote_refs SELECT 'guest', 'cloud_' || n, '${id}', 'ai', 'https://cloud', NULL, 1 FROM numbers`);
  old.close();
  await killDuring('migrate', folder, 1, delay);
  const store = await openTestStore(folder);
  expect(store.db.prepare('SELECT count(*), count(DISTINCT remote_id) FROM materials').raw().get()).toEqual([
    links + 1,
    links,
  ]);
  expect(store.getMaterialByRemoteId('cloud_7')).toMatchObject({ remoteId: 'cloud_7', details: {} });
  expect(store.db.pragma('integrity_check', { simple: true })).toBe('ok');
});
