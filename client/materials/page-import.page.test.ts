import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { paintPicture } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { getPendingUploads, getUploadedImages } from '../page-db/materials-db';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { importFileToPage } from './page-import';

const PICTURE = paintPicture(12, 8, (context) => context.fillRect(0, 0, 6, 8));
const createFile = async () => new File([await (await fetch(PICTURE)).blob()], 'rocket.png', { type: 'image/png' });

let answerService: (request: string) => Response | Promise<Response>;

beforeEach(async () => {
  await clearPageDatabases();
  localStorage.clear();
  useSessionStore.getState().reset();
  const askNetwork = window.fetch;
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const url = String(input);
    return url.startsWith('/api/') ? answerService(`${options?.method ?? 'GET'} ${url}`) : askNetwork(input, options);
  });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  answerService = () => {
    throw new Error('Nobody was to ask the service');
  };
});
afterEach(() => vi.restoreAllMocks());

const image = (id: string) => Response.json({ image: { id, imageUrl: `/api/static/image/${id}` } });
const kept = async (userId: string | null) => (await getUploadedImages(10, userId)).map(({ filename }) => filename);

test('a guest keeps images in the browser; the same one again is the one that is there', async () => {
  const first = await importFileToPage(await createFile());
  expect(first).toMatchObject({ id: expect.stringMatching(/^local-\d+-/), assetUrl: PICTURE });
  expect((await importFileToPage(await createFile())).id).toBe(first.id);
  expect(await getUploadedImages()).toMatchObject([
    { filename: 'rocket.png', width: 12, height: 8, mimeType: 'image/png', storageUserId: 'guest' },
  ]);
});

test('what is no picture is refused', async () => {
  await expect(importFileToPage(new File(['x'], 'notes.png', { type: 'image/png' }))).rejects.toThrow('notes.png');
  expect(await kept(null)).toEqual([]);
});

test.each([
  ['has it', () => image('up_1'), 'up_1', 1],
  [
    'gets it',
    (request: string) => (request.startsWith('GET') ? Response.json({ found: false }) : image('up_2')),
    'up_2',
    2,
  ],
])('who may use the cloud finds the image there when the account %s', async (_, answer, id, requests) => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  const asked: string[] = [];
  answerService = (request) => {
    if (!request.includes('/use?')) asked.push(request.replace(/[\da-f]{64}/, '#'));
    return answer(request);
  };
  expect(await importFileToPage(await createFile())).toMatchObject({ id, assetUrl: `/api/static/image/${id}` });
  expect(asked).toEqual(['GET /api/upload/by-hash?hash=#', 'POST /api/upload'].slice(0, requests));
  expect(await kept('ada')).toEqual([]);
});

test('without a connection the image stays here, and its upload is tried again later', async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  answerService = () => Promise.reject(new TypeError('Failed to fetch'));
  expect((await importFileToPage(await createFile())).id).toMatch(/^local-/);
  expect(await kept('ada')).toEqual(['rocket.png']);
  expect(await getPendingUploads('ada')).toMatchObject([{ filename: 'rocket.png', error: 'Failed to fetch' }]);
  expect(await getPendingUploads('bob')).toEqual([]);
});

test('who forbids the cloud is not asked for', async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  localStorage.setItem('privacy-cloud-sync', 'false');
  expect((await importFileToPage(await createFile())).id).toMatch(/^local-/);
  expect(await kept('bob')).toEqual([]);
});

test('an image that can be stored nowhere is there as long as the page', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('No storage in private windows', 'SecurityError');
  });
  expect(await importFileToPage(await createFile())).toMatchObject({ assetUrl: PICTURE });
});

test('an image that arrives under another account is dropped', async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  answerService = () => {
    useSessionStore.getState().setSession(sampleSession('bob'));
    return Response.json({ found: false });
  };
  await expect(importFileToPage(await createFile())).rejects.toThrow('account');
  expect([await kept('ada'), await kept('bob'), await getPendingUploads('bob')]).toEqual([[], [], []]);
});
