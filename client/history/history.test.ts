// Tests the history and the strip of recent images with a real host and the stand-in service.
import { afterEach, expect, test, vi } from 'vitest';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import type { RecentMaterialItem } from '@/lib/materials/recent-items';
import { TestClient } from '@/service/testing/client';
import { openTestService } from '@/service/testing/test-service';
import { captureAccount } from '../account/account-scope';
import { markRecentMaterialUsed, openRecentMaterials } from '../materials/recent-materials';
import { DesktopCloudSyncManager, desktopCloudSyncManager } from '../sync/cloud-sync-manager';
import { type HostedPage, startHostedPage } from '../testing/hosted-page';
import { describeCloudHistoryEntry } from './cloud-history-entry';
import { clearAllHistoryItems, deleteHistoryItems, renameHistoryItem, restoreCloudHistory } from './history-actions';
import { mergeHistoryLists } from './history-rows';
import { loadCloudHistory, loadLocalHistory } from './load-history';

const EMPTY_ACCOUNT = 'empty@glimbra.example';
const NAMES = { untitled: 'Untitled', aiGenerated: 'AI image', cloudEntry: 'Cloud export' };

const service = await openTestService();
afterEach(async () => {
  vi.restoreAllMocks();
  await endTestHosts();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const createSvg = (name: string) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><title>${name}</title></svg>`);

const createSnapshot = ({ id, assetUrl }: DesktopMaterial): DesktopEditorSnapshot => ({
  processingOptions: normalizeProcessingOptions({ iconScale: 61, iconRotation: 17 }),
  selectedPresets: ['ios', 'web'],
  selectedSizes: { ios: ['icon-60@2x'] },
  customSizes: { web: [{ name: 'tiny', width: 9, height: 9 }] },
  currentSourceImageUrl: assetUrl,
  currentSourceImageId: id,
  currentAiImageId: null,
});

/** Exports an icon and sends it to the account, as the editor and the sync do. */
async function exportIcon({ bridge }: HostedPage): Promise<DesktopEditorSnapshot> {
  const material = await bridge.materials.importBytes({ data: createSvg('Fox'), fileName: 'Fox.svg' });
  const snapshot = createSnapshot(material);
  await bridge.history.create('Fox', snapshot, 'export-1');
  await desktopCloudSyncManager.startFullSync();
  // Later changes mustn't start a sync that could outlast the test's host.
  vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();
  return snapshot;
}

const load = async () => {
  const [local, cloud] = await Promise.all([loadLocalHistory(captureAccount()), loadCloudHistory(captureAccount())]);
  return mergeHistoryLists(local, cloud, NAMES);
};

test('an export can be restored on another device as it was, with its image', async () => {
  const first = await startHostedPage(service, EMPTY_ACCOUNT);
  first.enter();
  const snapshot = await exportIcon(first);

  const second = await startHostedPage(service, EMPTY_ACCOUNT);
  second.enter();
  const [row] = await load();
  expect(row).toMatchObject({ imageName: 'Fox', type: 'cloud', canRestore: true });
  expect(row).not.toHaveProperty('localEntry');
  if (!row?.cloudEntry) throw new Error('The export is missing');
  const record = await restoreCloudHistory(row.cloudEntry, captureAccount());
  const { processingOptions, selectedPresets, selectedSizes, customSizes } = snapshot;
  expect(record).toMatchObject({ processingOptions, selectedPresets, selectedSizes, customSizes, imageName: 'Fox' });
  const id = record.sourceImageId ?? '';
  expect(record.imagePreview).toBe(`glimbra-local://material/${id}`);
  expect((await second.bridge.materials.list({ id }))[0]?.hash).toBe(
    (await first.bridge.materials.list({ id: snapshot.currentSourceImageId ?? '' }))[0]?.hash,
  );
  expect(await load()).toMatchObject([{ type: 'cloud', localEntry: { desktopId: record.desktopId } }]);
});

test("an export that can't be deleted in the cloud stays listed, unless it was deleted on this device", async () => {
  const page = await startHostedPage(service, EMPTY_ACCOUNT);
  page.enter();
  await exportIcon(page);
  const other = await startHostedPage(service, EMPTY_ACCOUNT);
  other.enter();

  const rows = await load();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  service.answerNext({ path: '/api/history', method: 'DELETE', status: 500 });
  expect(await deleteHistoryItems(rows, captureAccount())).toEqual([]);
  expect(await load()).toHaveLength(1);

  page.enter();
  service.answerNext({ path: '/api/history', method: 'DELETE', status: 500, times: 9 });
  expect(await deleteHistoryItems(await load(), captureAccount())).toHaveLength(1);
  expect(await load()).toEqual([]);
});

test('a new device lists every export of the account, and clearing deletes all, here and in the cloud', async () => {
  const page = await startHostedPage(service, EMPTY_ACCOUNT);
  page.enter();
  const snapshot = await exportIcon(page);
  const [material] = await page.bridge.materials.list({ id: snapshot.currentSourceImageId ?? '' });
  const imageIds = { sourceImageId: material?.remoteId ?? null, aiGeneratedImageId: null };
  const client = new TestClient(service.origin);
  await client.signIn(EMPTY_ACCOUNT);
  const more = { displayName: 'Bear', previewImage: null, snapshot, iconCount: 0 };
  const add = (index: number) =>
    client.post('/api/history', describeCloudHistoryEntry({ ...more, exportId: `more-${index}` }, imageIds));
  for (let index = 0; index < 230; index++) await add(index);
  // Each export has its own presets because an identical one would only renew the existing entry.
  for (let index = 0; index < 520; index++) {
    await page.bridge.history.create('Wolf', { ...snapshot, selectedPresets: [`wolf-${index}`] }, `wolf-${index}`);
  }

  const other = await startHostedPage(service, EMPTY_ACCOUNT);
  other.enter();
  const rows = await load();
  expect(rows).toHaveLength(231);
  await add(999); // after the list was loaded
  const sync = new DesktopCloudSyncManager().startFullSync();
  await vi.waitFor(async () => expect(await other.bridge.history.list()).not.toEqual([]), 5000);
  expect(await clearAllHistoryItems(rows, captureAccount())).toEqual(rows);
  await sync;
  expect([await other.bridge.history.list(), await load()]).toEqual([[], []]);

  page.enter();
  expect(await loadLocalHistory(captureAccount())).toHaveLength(521);
  expect(await clearAllHistoryItems(rows, captureAccount())).toEqual(rows);
  expect([await page.bridge.history.list(), await load()]).toEqual([[], []]);
  service.answerNext({ path: '/api/history', status: 500, times: 9 });
  vi.spyOn(console, 'error').mockReturnValue();
  expect(await clearAllHistoryItems(rows, captureAccount())).toEqual([]);
});

test("after an upload without a response, the export's new name or deletion still reaches the cloud", async () => {
  const { bridge, enter } = await startHostedPage(service, EMPTY_ACCOUNT);
  enter();
  vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  const material = await bridge.materials.importBytes({ data: createSvg('Owl'), fileName: 'Owl.svg' });
  const snapshot = createSnapshot(material);
  for (const name of ['Owl', 'Elk']) {
    await bridge.history.create(name, { ...snapshot, selectedPresets: [name] }, `export-${name}`);
  }
  const sync = () => new DesktopCloudSyncManager().startFullSync();
  service.answerNext({ path: '/api/history', method: 'POST', status: 0, afterEffect: true, times: 2 });
  await sync();
  const [elk, owl] = await load();
  if (!elk || !owl) throw new Error('The exports are missing');
  expect([elk.localEntry?.desktopRemoteId, elk.type]).toEqual([null, 'cloud']);
  await renameHistoryItem(owl, 'Eagle owl', captureAccount());
  await bridge.history.delete(elk.localEntry?.desktopId ?? ''); // as from a list without the cloud's entry
  expect(await load()).toHaveLength(1);
  await sync();
  await sync();
  expect(await load()).toMatchObject([{ imageName: 'Eagle owl', cloudEntry: { displayName: 'Eagle owl' } }]);
  expect(await bridge.history.list()).toHaveLength(1);
});

test('renames an export that only the cloud has, and passes on a refusal', async () => {
  const page = await startHostedPage(service, EMPTY_ACCOUNT);
  page.enter();
  await exportIcon(page);
  (await startHostedPage(service, EMPTY_ACCOUNT)).enter();
  const [row] = await load();
  if (!row) throw new Error('The export is missing');
  await renameHistoryItem(row, 'Red fox', captureAccount());
  expect(await load()).toMatchObject([{ imageName: 'Red fox' }]);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  service.answerNext({ path: '/api/history/rename', status: 409, body: { error: 'Taken' } });
  await expect(renameHistoryItem(row, 'Wolf', captureAccount())).rejects.toThrow('Taken');
});

/** Returns each list that the strip of recent images receives. */
async function loadStrip(): Promise<readonly (readonly RecentMaterialItem[])[]> {
  const lists: (readonly RecentMaterialItem[])[] = [];
  const userId = captureAccount().expectedNamespace.slice('user:'.length);
  const recent = openRecentMaterials({ userId, hasCloudSubscription: true }, (items) => lists.push(items));
  await recent.load(new AbortController().signal);
  return lists;
}

test('the strip shows local images at once, then those of the account, then their local copies', async () => {
  const page = await startHostedPage(service);
  page.enter();
  await page.bridge.materials.importBytes({ data: createSvg('Fox'), fileName: 'Fox.svg' });
  const [here, joined, copied, ...others] = await loadStrip();
  expect(here).toMatchObject([{ displayName: 'Fox' }]);
  expect(joined?.filter(({ id }) => id.startsWith('mat_'))).toHaveLength(1);
  expect(copied?.every(({ id }) => id.startsWith('mat_'))).toBe(true);
  expect([joined?.length, copied?.length, others]).toEqual([11, 11, []]);
});

test('an old image returns to the strip once it is used on this device', async () => {
  const page = await startHostedPage(service);
  page.enter();
  await desktopCloudSyncManager.startFullSync();
  const old = (await page.bridge.materials.list()).at(-1);
  if (!old) throw new Error('No materials');
  const listed = (await loadStrip()).at(-1) ?? [];
  expect(listed.map(({ id }) => id)).not.toContain(old.id);

  const { remoteId, assetUrl, id } = old;
  await markRecentMaterialUsed({
    id,
    imageUrl: assetUrl,
    type: old.remoteKind ?? 'uploaded',
    desktopRemoteId: remoteId,
  });
  expect((await loadStrip()).at(-1)?.map((item) => item.id)).toContain(id);
  await vi.waitFor(() => {
    const uses = service.requests().filter(({ path }) => path.endsWith('/use'));
    expect(uses.map(({ query }) => query.id)).toEqual([remoteId]);
  }, 5000);
});
