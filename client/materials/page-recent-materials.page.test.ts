// Without a host: uses the page's own database and a mocked service.
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { RecentMaterialItem } from '@/lib/materials/recent-items';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { waitForPageSettled } from '../page/settled';
import {
  addUploadedImage,
  deleteUploadedImage,
  getAIImageMetadata,
  getUploadedImages,
  hasLocalBlob,
  saveAIImageBlob,
  saveAIImageMetadata,
} from '../page-db/materials-db';
import { syncManager } from '../page-db/sync-manager';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { deleteMaterial } from './delete-material';
import { markRecentMaterialUsed, openRecentMaterials } from './recent-materials';

const { setSession } = useSessionStore.getState();
const hash = 'a'.repeat(64);
const fox = { prompt: 'Create a production-ready icon of a fox', generationMeta: { userDescription: 'A fox' } };
const cloudImages = [
  { id: 'ai_new', type: 'ai', imageUrl: '/cloud/ai_new.png', ...fox, createdAt: '2026-01-05T09:00:00.000Z' },
  { id: 'up_1', type: 'uploaded', imageUrl: '/cloud/up_1.png', filename: 'x.png', fileHash: hash, createdAt: 1 },
];
let cloud: unknown[] | null;
let requests: string[];

beforeAll(() => waitForPageSettled());
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await clearPageDatabases();
  cloud = null;
  requests = [];
  const realFetch = window.fetch.bind(window);
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const path = String(input);
    if (!/^\/(api|cloud)\//.test(path)) return realFetch(input, options);
    requests.push(`${options?.method ?? 'GET'} ${path}`);
    if (path.startsWith('/cloud/')) return new Response('image');
    if (!path.startsWith('/api/materials/recent')) return Response.json({ success: true });
    return cloud ? Response.json({ materials: cloud }) : new Response(null, { status: 503 });
  });
  setSession(sampleSession('ada'));
});
afterEach(() => {
  setSession(null);
  vi.restoreAllMocks();
});

async function upload(name: string, userId: string | null, fileHash: string | null = null) {
  const createdAt = new Date(Date.now() - 10_000);
  const size = { width: 1, height: 1, fileSize: 4 };
  const image = { ...size, id: `local-${name}`, imageUrl: `data:,${name}`, filename: `${name}.png`, createdAt };
  await addUploadedImage({ ...image, mimeType: 'image/png', fileHash }, userId);
}

async function storeAiImage(id: string, storageUserId: string) {
  const state = { syncStatus: 'synced', syncAttempts: 1, localBlobId: id } as const;
  const prompt = 'A boat on a lake, seen from above, with a very long wake';
  await saveAIImageMetadata({ id, url: `/cloud/${id}.png`, storageUserId, createdAt: new Date(), prompt, ...state });
  await saveAIImageBlob(id, new Blob([id]), storageUserId);
}

async function load(userId: string | null): Promise<readonly RecentMaterialItem[]> {
  let shown: readonly RecentMaterialItem[] = [];
  const recent = openRecentMaterials({ userId, hasCloudSubscription: userId !== null }, (items) => {
    shown = items;
  });
  await recent.load(new AbortController().signal);
  return shown;
}

const ids = (items: readonly RecentMaterialItem[]) => items.map(({ id }) => id).toSorted();

test('without the service, each user sees their own images and those of guests', async () => {
  await upload('guest', null);
  await upload('ada', 'ada');
  await upload('bob', 'bob');
  await storeAiImage('ai_ada', 'ada');
  await storeAiImage('ai_bob', 'bob');
  expect(ids(await load(null))).toEqual(['local-guest']);
  const items = await load('ada');
  expect(ids(items)).toEqual(['ai_ada', 'local-ada', 'local-guest']);
  const copy = items.find(({ id }) => id === 'ai_ada');
  expect(copy?.displayName).toBe('A boat on a lake, seen from above, with a very lon');
  expect(await (await fetch(copy?.imageUrl ?? '')).text()).toBe('ai_ada');
});

test("an image that was just uploaded stays visible until the account's list includes it", async () => {
  await upload('ada', 'ada', hash);
  const shown: string[][] = [];
  const recent = openRecentMaterials({ userId: 'ada', hasCloudSubscription: true }, (items) => shown.push(ids(items)));
  const { signal } = new AbortController();
  await recent.load(signal);
  await deleteUploadedImage('local-ada'); // as happens after its upload
  await recent.load(signal);
  cloud = cloudImages;
  await recent.load(signal);
  expect(shown.slice(0, -1).every(([id]) => id === 'local-ada')).toBe(true);
  expect(shown.at(-1)).toEqual(['ai_new', 'up_1']);
});

test('images of the account are listed once, and deleted together with their copies', async () => {
  await upload('same', 'ada', hash);
  await upload('other', 'ada');
  await storeAiImage('ai_gone', 'ada');
  cloud = cloudImages;
  const items = await load('ada');
  expect(ids(items)).toEqual(['ai_new', 'local-other', 'up_1']);
  const shown = items.find(({ id }) => id === 'ai_new');
  expect(shown).toMatchObject({ imageUrl: '/cloud/ai_new.png', displayName: 'A fox' });
  await expect.poll(() => getAIImageMetadata('ai_new')).toMatchObject({ syncStatus: 'synced', prompt: 'A fox' });

  expect(await deleteMaterial('ai_new', 'ai')).toBe(true);
  expect(await deleteMaterial('local-other', 'uploaded')).toBe(true);
  expect(requests).toContain('DELETE /api/ai/generate?id=ai_new');
  expect([await hasLocalBlob('ai_new'), await getAIImageMetadata('ai_new')]).toEqual([false, undefined]);
  expect((await getUploadedImages(9, 'ada')).map(({ id }) => id)).toEqual(['local-same']);
  syncManager.stop();
});

test('a use is recorded where the image is stored', async () => {
  await upload('a', 'ada');
  cloud = cloudImages;
  for (const item of await load('ada')) await markRecentMaterialUsed(item);
  await expect.poll(async () => (await getUploadedImages(1, 'ada'))[0]?.lastUsedAt).toBeInstanceOf(Date);
  await expect.poll(() => requests).toContain('POST /api/upload/use?id=up_1');
  expect(requests.filter((request) => request.includes('local-'))).toEqual([]);
});

test('without storage, the images of the account are still listed', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Refused', 'SecurityError');
  });
  cloud = cloudImages;
  let shown: readonly RecentMaterialItem[] = [];
  const recent = openRecentMaterials({ userId: 'ada', hasCloudSubscription: true }, (items) => {
    shown = items;
  });
  await expect(recent.load(new AbortController().signal)).rejects.toThrow('IndexedDB is not available');
  expect(ids(shown)).toEqual(['ai_new', 'up_1']);
});
