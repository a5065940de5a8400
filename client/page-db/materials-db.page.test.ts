import { openDB, unwrap } from 'idb';
import { beforeEach, expect, test, vi } from 'vitest';
import { hashText } from '@/lib/utils/hash-text';
import {
  type AiImageMetadataRecord,
  addPendingUpload,
  addSyncTask,
  addUploadedImage,
  clearAllMaterials,
  clearAllSyncData,
  clearCompletedSyncTasks,
  findUploadedImageByHash,
  getAIImageMetadata,
  getAllAIImageMetadata,
  getFailedSyncTasks,
  getLocalBlobUrl,
  getMaterialsCount,
  getPendingSyncTasks,
  getPendingUploads,
  getPendingUploadsCount,
  getRecentAIImageMetadata,
  getRecentUploadedImages,
  getStoredBlobsSize,
  getSyncProgress,
  getUploadedImageCloudSyncProgress,
  getUploadedImages,
  hasLocalBlob,
  hasUploadedImageCloudLocalBlob,
  markAIImageMetadataSynced,
  pendingUploadToFile,
  type SyncTaskRecord,
  saveAIImageBlob,
  saveAIImageMetadata,
  searchUploadedImages,
  type UploadedImageRecord,
  updateAIImageMetadataSyncStatus,
  updatePendingUploadRetry,
  updateSyncTask,
  updateUploadedImageDisplayName,
  updateUploadedImageLastUsed,
} from './materials-db';
import { materialsStore } from './materials-store';
import { clearPageDatabases } from './testing/clear-page-databases';

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await clearPageDatabases();
});

const image = (id: string, overrides: Partial<UploadedImageRecord> = {}) => ({
  id,
  imageUrl: `data:,${id}`,
  filename: `${id}.png`,
  fileSize: 1,
  mimeType: 'image/png',
  width: null,
  height: null,
  fileHash: null,
  createdAt: new Date(1_800_000_000_000),
  ...overrides,
});

const ids = (records: readonly { readonly id: string }[]) => records.map(({ id }) => id);

test('upgrades an old database and deletes its outdated store', async () => {
  const old = await openDB('glimbra-materials', 4, { upgrade: (db) => void db.createObjectStore('aiImages') });
  old.close();
  expect(await getUploadedImages()).toEqual([]);
  expect([...(await materialsStore.getDB()).objectStoreNames]).toEqual(
    Object.keys(materialsStore.config.stores).sort(),
  );
});

test("a guest's image becomes the user's when the user imports the same file", async () => {
  await addUploadedImage(image('guest', { fileHash: 'h', displayName: 'Fox' }));
  await addUploadedImage(image('bob', { fileHash: 'x' }), 'bob');
  expect(await addUploadedImage(image('new', { fileHash: 'h' }), 'ada')).toBe('guest');
  expect(await getUploadedImages(9, 'ada')).toMatchObject([
    { id: 'guest', imageUrl: 'data:,new', displayName: 'Fox', storageUserId: 'ada', lastUsedAt: expect.any(Date) },
  ]);
  expect([await findUploadedImageByHash('h', 'bob'), await findUploadedImageByHash('', 'ada')]).toEqual([
    undefined,
    undefined,
  ]);
  await addUploadedImage(image('one'), 'ada');
  await addUploadedImage(image('two'), 'ada');
  expect(await getMaterialsCount('ada')).toEqual({ uploaded: 3 });
});

test('keeps the newest hundred images of each owner', async () => {
  await addUploadedImage(image('guest', { createdAt: new Date(0) }));
  for (let index = 0; index < 99; index++)
    await addUploadedImage(image(`i${index}`, { createdAt: new Date(index + 5) }), 'ada');
  await materialsStore.put('uploadedImages', {
    ...image('undated'),
    createdAt: new Date(Number.NaN),
    storageUserId: 'ada',
  });
  await addUploadedImage(image('second', { createdAt: new Date(2) }), 'ada');
  await addUploadedImage(image('third', { createdAt: new Date(3) }), 'ada');
  const kept = ids(await getUploadedImages(200, 'ada'));
  expect([kept.length, kept[0], kept.slice(-2)]).toEqual([101, 'i98', ['third', 'guest']]);
});

test('lists recently used images, whatever the format of their time', async () => {
  const second = 1_800_000_000;
  await addUploadedImage(image('never', { createdAt: new Date((second + 1) * 1000) }));
  await addUploadedImage(image('seconds', { lastUsedAt: second + 2 }));
  await addUploadedImage(image('date', { lastUsedAt: new Date((second + 3) * 1000) }));
  await addUploadedImage(image('old'));
  expect(ids(await getRecentUploadedImages(3))).toEqual(['date', 'seconds', 'never']);
  await updateUploadedImageLastUsed('old');
  await updateUploadedImageLastUsed('unknown');
  expect(ids(await getRecentUploadedImages()).toSorted()).toEqual(['date', 'never', 'old', 'seconds']);
});

test("finds images by any word, and renames only the user's own", async () => {
  await addUploadedImage(image('a', { displayName: 'Blue Moon' }), 'ada');
  await addUploadedImage(image('b', { filename: 'LOGO.svg' }), 'ada');
  await addUploadedImage(image('c'));
  await addUploadedImage(image('d', { displayName: 'Logo' }), 'bob');
  const find = async (query: string) => ids((await searchUploadedImages(query, 9, 'ada')).items);
  expect([await find('logo blue'), await find(' '), await find('zebra')]).toEqual([['b', 'a'], ['c', 'b', 'a'], []]);
  await updateUploadedImageDisplayName('d', 'Mine', 'ada');
  await updateUploadedImageDisplayName('b', 'Mine', 'ada');
  expect(await find('mine')).toEqual(['b']);
});

test('clears the images of one owner', async () => {
  await addUploadedImage(image('a'), 'ada');
  await addUploadedImage(image('g'));
  await materialsStore.put('uploadedImages', { ...image('empty'), storageUserId: '' });
  await materialsStore.transaction('uploadedImages', 'readwrite', (tx) => {
    unwrap(tx.objectStore('uploadedImages')).put(image('unowned'));
  });
  expect([await getMaterialsCount('bob'), await getMaterialsCount('ada')]).toEqual([{ uploaded: 3 }, { uploaded: 4 }]);
  await clearAllMaterials('ada');
  expect(ids(await materialsStore.getAll('uploadedImages'))).toEqual(['empty', 'g', 'unowned']);
  await clearAllMaterials();
  expect(await materialsStore.count('uploadedImages')).toBe(0);
});

const file = (text: string) => new File([text], `${text}.png`, { type: 'image/png' });

test('a file is queued once per owner, until its upload has failed five times', async () => {
  const id = await addPendingUpload(file('fox'), 'ada', 'Offline');
  expect(await addPendingUpload(file('fox'), 'ada', 'Again')).toBe(id);
  expect(await addPendingUpload(file('fox'), 'bob', 'Offline')).not.toBe(id);
  const [pending] = await getPendingUploads('ada');
  if (!pending) throw new Error('Nothing waits');
  expect(pending).toMatchObject({ retryCount: 0, error: 'Offline', fileHash: await hashText('fox') });
  const sent = pendingUploadToFile(pending);
  expect([sent.name, sent.type, await sent.text()]).toEqual(['fox.png', 'image/png', 'fox']);

  for (let index = 0; index < 5; index++) await updatePendingUploadRetry(id, `Error ${index}`);
  expect([await getPendingUploadsCount('ada'), await getPendingUploadsCount('bob')]).toEqual([0, 1]);
  // An upload that was given up doesn't prevent a new attempt with the same file.
  const anew = await addPendingUpload(file('fox'), 'ada', 'Offline');
  expect(ids(await getPendingUploads('ada'))).toEqual([anew]);
  expect(await materialsStore.get('pendingUploads', id)).toBeUndefined();
});

test('the queue keeps the twenty newest uploads', async () => {
  for (let index = 0; index < 21; index++) await addPendingUpload(file(`f${index}`), 'ada', '');
  const names = (await getPendingUploads('ada')).map(({ filename }) => filename);
  expect([names.length, names.includes('f20.png')]).toEqual([20, true]);
});

const metadata = (id: string, overrides: Partial<AiImageMetadataRecord> = {}): AiImageMetadataRecord => ({
  id,
  url: `/${id}.png`,
  storageUserId: 'ada',
  createdAt: new Date(1_800_000_000_000),
  syncStatus: 'pending',
  syncAttempts: 0,
  ...overrides,
});

test('records the state of a download', async () => {
  await saveAIImageMetadata(metadata('a'));
  await saveAIImageMetadata(metadata('b', { createdAt: new Date(1_900_000_000_000) }));
  await saveAIImageMetadata(metadata('guest', { storageUserId: 'guest' }));
  await updateAIImageMetadataSyncStatus('a', 'syncing');
  await updateAIImageMetadataSyncStatus('a', 'failed', 'HTTP 404: Not Found');
  expect(await getAIImageMetadata('a')).toMatchObject({ syncAttempts: 1, syncError: 'HTTP 404: Not Found' });
  expect(await getSyncProgress('ada')).toEqual({ total: 2, pending: 1, syncing: 0, synced: 0, failed: 1 });
  await markAIImageMetadataSynced('a', 'a');
  expect(await getAIImageMetadata('a')).toMatchObject({ syncStatus: 'synced', localBlobId: 'a', syncError: undefined });
  expect(ids(await getAllAIImageMetadata('ada'))).toEqual(['b', 'a']);
  expect(ids(await getRecentAIImageMetadata(1, 'ada'))).toEqual(['b']);
  expect(await getUploadedImageCloudSyncProgress('ada')).toMatchObject({ total: 0 });
});

const task = (id: string, overrides: Partial<SyncTaskRecord> = {}): SyncTaskRecord => ({
  id,
  imageId: id,
  storageUserId: 'ada',
  url: `/${id}.png`,
  status: 'pending',
  attempts: 0,
  maxAttempts: 3,
  priority: 5,
  createdAt: new Date(),
  ...overrides,
});

test('lists pending downloads by priority, and failed ones as long as they may be retried', async () => {
  await addSyncTask(task('late'));
  await addSyncTask(task('soon', { priority: 0 }));
  await addSyncTask(task('other', { storageUserId: 'bob' }));
  await addSyncTask(task('done', { status: 'completed' }));
  await addSyncTask(task('lost', { status: 'failed', attempts: 3 }));
  expect(ids(await getPendingSyncTasks('ada'))).toEqual(['soon', 'late']);
  await updateSyncTask('late', { status: 'failed', attempts: 2 });
  expect(await getFailedSyncTasks('ada')).toMatchObject([{ id: 'late', lastAttempt: expect.any(Date) }]);
  await clearCompletedSyncTasks('ada');
  expect(ids(await materialsStore.getAll('syncTasks'))).toEqual(['late', 'lost', 'other', 'soon']);
});

test('deletes the downloads of one account and nothing else', async () => {
  const blob = new Blob(['fox'], { type: 'image/png' });
  await saveAIImageBlob('a', blob, 'ada');
  await saveAIImageBlob('b', blob, 'bob');
  await saveAIImageMetadata(metadata('a'));
  await addSyncTask(task('a'));
  await addUploadedImage(image('own'), 'ada');
  await addPendingUpload(file('fox'), 'ada', 'Offline');
  const url = (await getLocalBlobUrl('a')) ?? '';
  expect(await (await fetch(url)).text()).toBe('fox');
  URL.revokeObjectURL(url);
  expect([await getStoredBlobsSize('ada'), await hasUploadedImageCloudLocalBlob('a')]).toEqual([3, false]);

  await clearAllSyncData('ada');
  expect([await hasLocalBlob('a'), await hasLocalBlob('b'), await getLocalBlobUrl('a')]).toEqual([
    false,
    true,
    undefined,
  ]);
  expect([await getAIImageMetadata('a'), await getPendingSyncTasks('ada')]).toEqual([undefined, []]);
  expect([await getMaterialsCount('ada'), await getPendingUploadsCount('ada')]).toEqual([{ uploaded: 1 }, 1]);
});
