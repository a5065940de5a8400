import { openDB } from 'idb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import {
  addHistoryEntry,
  clearAllHistory,
  deleteHistoryEntry,
  findHistoryEntryByImageIds,
  getHistoryCount,
  getHistoryEntries,
  hasHistoryEntryByExportId,
  updateHistoryEntryName,
  updateHistoryEntryTimestamp,
} from './history-db';
import { clearPageDatabases } from './testing/clear-page-databases';

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await clearPageDatabases();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const entry = (timestamp: number, overrides: Partial<HistoryGenerationRecord> = {}): HistoryGenerationRecord => ({
  exportId: `export-${timestamp}`,
  timestamp,
  imageName: `Export ${timestamp}`,
  previewImage: 'data:,preview',
  imagePreview: 'data:,source',
  selectedPresets: ['ios'],
  selectedSizes: {},
  customSizes: {},
  processingOptions: createDefaultProcessingOptions(),
  generatedIconsCount: 3,
  sourceImageId: null,
  aiGeneratedImageId: null,
  ...overrides,
});

const getTimestamps = async (userId?: string, limit?: number) =>
  (await getHistoryEntries(limit, userId)).map(({ timestamp }) => timestamp);

test('all users see the exports of guests, but clear only their own', async () => {
  await addHistoryEntry(entry(1), 'ada');
  await addHistoryEntry(entry(3));
  await addHistoryEntry(entry(2), 'bob');
  expect([await getTimestamps('ada'), await getTimestamps('bob', 1), await getTimestamps()]).toEqual([
    [3, 1],
    [3],
    [3],
  ]);
  expect([await getHistoryCount('ada'), await getHistoryCount()]).toEqual([2, 1]);
  expect(await hasHistoryEntryByExportId('export-2', 'ada')).toBe(false);
  expect(await hasHistoryEntryByExportId('export-3', 'ada')).toBe(true);
  await clearAllHistory('ada');
  expect([await getTimestamps('ada'), await getTimestamps('bob')]).toEqual([[3], [3, 2]]);
  await clearAllHistory();
  expect(await getTimestamps('bob')).toEqual([2]);
});

test('completes the style of an entry from an older version', async () => {
  const old = await openDB('glimbra-history', 1, {
    upgrade: (db) => void db.createObjectStore('generations', { keyPath: 'id', autoIncrement: true }),
  });
  const { processingOptions, ...unstyled } = entry(7);
  await old.add('generations', unstyled);
  old.close();
  expect(await getHistoryEntries()).toMatchObject([{ id: 1, timestamp: 7, processingOptions }]);
});

test('finds the latest export of an image and refreshes it', async () => {
  await addHistoryEntry(entry(5, { sourceImageId: 's', aiGeneratedImageId: 'a' }));
  const id = await addHistoryEntry(entry(6, { aiGeneratedImageId: 'a' }));
  await addHistoryEntry(entry(6, { aiGeneratedImageId: 'a' }));
  await addHistoryEntry(entry(9, { aiGeneratedImageId: 'a' }), 'bob');
  await addHistoryEntry(entry(8));
  expect(await findHistoryEntryByImageIds(null, 'a', 'ada')).toMatchObject({ id, timestamp: 6 });
  expect(await findHistoryEntryByImageIds('s', null)).toMatchObject({ timestamp: 5 });
  expect([await findHistoryEntryByImageIds(null, null), await findHistoryEntryByImageIds('', 'x')]).toEqual([
    undefined,
    undefined,
  ]);

  await updateHistoryEntryTimestamp(id, 20, '');
  expect(await getHistoryEntries(1)).toMatchObject([
    { timestamp: 20, exportId: 'export-6', previewImage: 'data:,preview' },
  ]);
  await updateHistoryEntryTimestamp(id, 21, 'new', null);
  await updateHistoryEntryTimestamp(99, 22);
  expect(await getHistoryEntries(1)).toMatchObject([{ timestamp: 21, exportId: 'new', previewImage: null }]);
});

test("renames only the user's own entries", async () => {
  const [own, other] = [await addHistoryEntry(entry(2), 'ada'), await addHistoryEntry(entry(1))];
  const rename = (id: number) => updateHistoryEntryName(id, 'Fox', 'ada');
  expect([await rename(own), await rename(other), await rename(99)]).toEqual([true, false, false]);
  expect((await getHistoryEntries(null, 'ada')).map(({ imageName }) => imageName)).toEqual(['Fox', 'Export 1']);
  await deleteHistoryEntry(own);
  expect(await getTimestamps('ada')).toEqual([1]);
});

test('without a database, the history is empty and nothing throws', async () => {
  vi.stubGlobal('indexedDB', undefined);
  expect(await addHistoryEntry(entry(1))).toBe(-1);
  await updateHistoryEntryTimestamp(1, 2);
  await updateHistoryEntryName(1, 'Fox');
  await deleteHistoryEntry(1);
  await clearAllHistory();
  expect([await getHistoryEntries(), await getHistoryCount(), await findHistoryEntryByImageIds('a', 'b')]).toEqual([
    [],
    0,
    undefined,
  ]);
});
