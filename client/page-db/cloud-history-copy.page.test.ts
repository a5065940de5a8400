/*
 * Tests copying the account's export history into the page's local database, and the thumbnails
 * made for it. The service is mocked at `fetch`, while the databases, localStorage and session
 * store are real and are reset before each test. Images are first saved locally for a user, then a
 * sync runs for that user, and the tests compare the stored entries, the logged summary and the
 * time kept for the cooldown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { paintImage, readPixels } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { makeHistorySyncThumbnail, syncCloudHistoryToLocal } from './cloud-history-copy';
import { getHistoryEntries } from './history-db';
import { saveAIImageBlob, saveUploadedImageCloudBlob } from './materials-db';
import { clearPageDatabases } from './testing/clear-page-databases';

const KEY = 'glimbra-history-sync-metadata';

const paint = async (width: number, height: number) =>
  (await fetch(paintImage(width, height, (context) => context.clearRect(0, 0, 1, 1)))).blob();

/** Mocks the service's responses, given by the beginning of the path. */
function mockService(responses: Readonly<Record<string, unknown>>) {
  // Builds a new response for each call, because a body can be read only once. A path without an
  // entry rejects as `fetch` does when the network fails, so an empty table means being offline.
  return vi.spyOn(globalThis, 'fetch').mockImplementation(async (input) => {
    const found = Object.entries(responses).find(([path]) => String(input).startsWith(path));
    if (!found) throw new TypeError('Failed to fetch');
    return Response.json(found[1]);
  });
}

const active = { '/api/subscription/grace-period': { isActive: true } };
/**
 * Overrides come last, so a test can also replace a default with null.
 */
const entry = (id: string, overrides: object = {}) => ({
  id,
  createdAt: '2026-05-01T10:00:00Z',
  presets: ['ios'],
  processingOptions: { iconScale: 61 },
  iconCount: 12,
  displayName: `Export ${id}`,
  ...overrides,
});

beforeEach(async () => {
  // Keeps the output quiet and lets the tests check the logged messages.
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await clearPageDatabases();
  // A sync time left by an earlier test would make the next sync skip its work.
  localStorage.removeItem(KEY);
  useSessionStore.getState().setSession(sampleSession('ada'));
});
afterEach(() => {
  useSessionStore.getState().reset();
  localStorage.removeItem(KEY);
  vi.restoreAllMocks();
});

test('copies the exports whose images were downloaded, once each', async () => {
  const image = await paint(1024, 512);
  await saveAIImageBlob('ai', image, 'ada');
  await saveUploadedImageCloudBlob('up', image, 'ada');
  // Stored for another user, so the entry `missing`, which refers to it, must not be copied for
  // ada.
  await saveUploadedImageCloudBlob('others', image, 'bob');
  const sourceImage = { id: 'up', imageUrl: '/up.png', filename: 'up.png' };
  const aiImage = { id: 'ai', imageUrl: '/ai.png', displayName: 'Fox' };
  // Two of the four entries are copied. `again` repeats the export `e1`, and `missing` has no
  // image stored for ada. `source` lacks its AI image, but its source image is enough.
  const fetching = mockService({
    ...active,
    '/api/history': {
      generations: [
        entry('both', { exportId: 'e1', sourceImageId: 'up', aiGeneratedImageId: 'ai', sourceImage, aiImage }),
        entry('again', { exportId: 'e1', sourceImageId: 'up', sourceImage }),
        entry('source', { sourceImageId: 'up', aiGeneratedImageId: 'gone', sourceImage, displayName: null }),
        entry('missing', { sourceImageId: 'others' }),
      ],
    },
  });
  // The second call starts while the first is running and must give up, or both could copy the
  // same exports.
  await Promise.all([syncCloudHistoryToLocal('ada'), syncCloudHistoryToLocal('ada')]);
  expect(console.log).toHaveBeenCalledWith('[HistorySync] Already syncing, skipping');
  const copies = (await getHistoryEntries(null, 'ada')).toSorted((a, b) => Number(a.id) - Number(b.id));
  // The AI image's name wins over the entry's own in the first copy. The second has neither, so it
  // takes the file name, and its entry id serves as the export id.
  expect(copies).toMatchObject([
    {
      exportId: 'e1',
      timestamp: Date.parse('2026-05-01T10:00:00Z'),
      imageName: 'Fox',
      selectedPresets: ['ios'],
      processingOptions: { iconScale: 61 },
      generatedIconsCount: 12,
      aiGeneratedImageId: 'ai',
      isThumbnail: true,
      storageUserId: 'ada',
    },
    { exportId: 'source', imageName: 'up.png' },
  ]);
  expect(console.log).toHaveBeenCalledWith('[HistorySync] Sync complete. Synced: 2, Skipped: 2');

  // An unchanged number of calls shows that the cooldown applies before any request is sent.
  const { length } = fetching.mock.calls;
  await syncCloudHistoryToLocal('ada');
  expect([fetching.mock.calls.length, vi.mocked(console.log).mock.lastCall]).toEqual([
    length,
    ['[HistorySync] Recently synced, skipping (cooldown active)'],
  ]);
  // Moves the last sync back to 1970 to end the cooldown, keeping the other fields. All four
  // entries are then skipped, since the two copied before are already stored.
  localStorage.setItem(KEY, JSON.stringify({ ...JSON.parse(localStorage.getItem(KEY) ?? ''), lastHistorySyncTime: 1 }));
  await syncCloudHistoryToLocal('ada');
  expect(console.log).toHaveBeenCalledWith('[HistorySync] Sync complete. Synced: 0, Skipped: 4');
});

test('waits five minutes before the next copy if there is no grace period, but not after a failure', async () => {
  const readTime = () => JSON.parse(localStorage.getItem(KEY) ?? '{}').lastHistorySyncTime;
  mockService({});
  await syncCloudHistoryToLocal('ada');
  expect([vi.mocked(console.error).mock.lastCall?.[0], readTime()]).toEqual(['[HistorySync] Sync failed:', undefined]);
  // The history path has no response here, so asking for it would fail, and a failed sync stores
  // no time.
  mockService({ '/api/subscription/grace-period': { isActive: false } });
  await syncCloudHistoryToLocal('ada');
  expect(readTime()).toBeGreaterThan(0);
});

test('copies nothing if another user signs in during the copying', async () => {
  await saveAIImageBlob('ai', await paint(8, 8), 'ada');
  mockService({ ...active, '/api/history': { generations: [entry('c', { aiGeneratedImageId: 'ai' })] } });
  // Not awaited yet, so that the session changes while the copying is under way.
  const copying = syncCloudHistoryToLocal('ada');
  useSessionStore.getState().setSession(sampleSession('bob'));
  await copying;
  expect(await getHistoryEntries(null, 'ada')).toEqual([]);
  // No time is stored either, so this run starts no cooldown.
  expect(localStorage.getItem(KEY)).toBeNull();
});

// The longer side becomes 128 and the ratio stays: 1024 x 512 is divided by 8, while 64 x 64 is
// doubled.
test.each([
  [1024, 512, 128, 64],
  [64, 64, 128, 128],
])(
  'scales %d x %d to a thumbnail of %d x %d, and fills transparent areas with white',
  async (width, height, thumbWidth, thumbHeight) => {
    const url = await makeHistorySyncThumbnail(await paint(width, height));
    const pixels = await readPixels(await (await fetch(url)).blob());
    expect(pixels).toMatchObject({ width: thumbWidth, height: thumbHeight });
    expect(pixels.at(5, 5)).toEqual([255, 255, 255, 255]);
  },
);

test("rejects a file that isn't an image", async () => {
  await expect(makeHistorySyncThumbnail(new Blob(['no']))).rejects.toThrow('Failed to load image');
});
