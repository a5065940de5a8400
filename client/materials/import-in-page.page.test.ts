import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { uploadEditSource } from '@/components/ai/tools/ai-edit/upload-source';
import { paintImage } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { captureAccount } from '../account/account-scope';
import { getPendingUploads, getUploadedImages } from '../page-db/materials-db';
import { stopPendingUploadProcessor } from '../page-db/pending-uploads';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { importFileInPage } from './import-in-page';
import { MATERIAL_STORED_EVENT } from './material-events';

const IMAGE_URL = paintImage(12, 8, (context) => context.fillRect(0, 0, 6, 8));
const image = { id: 'up_1', imageUrl: '/api/static/image/up_1' };
const realFetch = window.fetch.bind(window);
const signInAs = (userId: string) => useSessionStore.getState().setSession(sampleSession(userId));

let file: File;
let requests: string[];

/** Mocks the service, which has no images at first. */
function mockService(
  upload: () => Response,
  find: () => Response | Promise<Response> = () => Response.json({ found: false }),
) {
  requests = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const [path] = String(input).split('?');
    if (path === '/api/user/preferences') return Response.json({ preferences: {} });
    if (!path?.startsWith('/api/')) return realFetch(input, options);
    if (path === '/api/upload/use') return Response.json({}); // sent with a delay, maybe by the previous test
    requests.push(`${options?.method ?? 'GET'} ${path}`);
    return path === '/api/upload/by-hash' ? find() : upload();
  });
}

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
  await clearPageDatabases();
  localStorage.clear();
  useSessionStore.getState().reset();
  useSessionStore.getState().setInitialized();
  file = new File([await (await fetch(IMAGE_URL)).blob()], 'moon.png', { type: 'image/png' });
  mockService(() => Response.json({ cloudSynced: true, image }));
});
afterEach(() => {
  stopPendingUploadProcessor();
  useSessionStore.getState().reset();
  vi.restoreAllMocks();
});

test("a guest's image is stored in the page only, and only once", async () => {
  const imported = await importFileInPage(file);
  expect(imported).toEqual({ id: expect.stringMatching(/^local-/), url: IMAGE_URL });
  expect((await importFileInPage(file)).id).toBe(imported.id);
  const kept = { id: imported.id, filename: 'moon.png', width: 12, height: 8, storageUserId: 'guest' };
  expect(await getUploadedImages()).toMatchObject([kept]);
  expect(requests).toEqual([]);
});

const waitForStoredEvent = () =>
  new Promise<unknown>((resolve) =>
    window.addEventListener(MATERIAL_STORED_EVENT, ({ detail }) => resolve(detail), { once: true }),
  );
const stored = { id: 'up_1', url: image.imageUrl, displayName: 'moon', formerUrl: IMAGE_URL };

test("a user's image is usable at once, and uploaded unless the account has it", async () => {
  signInAs('ada');
  const service = Promise.withResolvers<Response>();
  const sent = vi.fn(() => Response.json({ cloudSynced: true, image }));
  mockService(sent, () => service.promise);
  const event = waitForStoredEvent();
  const imported = await importFileInPage(file);
  expect(imported).toMatchObject({ id: expect.stringMatching(/^local-/), url: IMAGE_URL });
  expect(await getUploadedImages(100, 'ada')).toMatchObject([{ id: imported.id }]);
  expect(sent).not.toHaveBeenCalled();
  service.resolve(Response.json({ found: false }));
  expect(await event).toEqual(stored);
  await imported.sent;
  expect(requests).toEqual(['GET /api/upload/by-hash', 'POST /api/upload']);
  expect(await getUploadedImages(100, 'ada')).toEqual([]);

  mockService(sent, () => Response.json({ found: true, image }));
  const secondEvent = waitForStoredEvent();
  await (await importFileInPage(file)).sent;
  expect(await secondEvent).toEqual(stored);
  expect(sent).toHaveBeenCalledOnce();
});

test("a guest's image that a user imports is uploaded, and stays visible to everybody else", async () => {
  const { id } = await importFileInPage(file);
  signInAs('ada');
  const imported = await importFileInPage(file);
  expect(imported.id).toBe(id);
  await imported.sent;
  const seenBy = async (userId: string | null) => (await getUploadedImages(100, userId)).map((image) => image.id);
  expect([await seenBy('ada'), await seenBy('bob'), await seenBy(null)]).toEqual([[], [id], [id]]);
});

test('an image imported while the session loads is usable at once, and stored for the signed-in user', async () => {
  useSessionStore.getState().reset();
  const imported = await importFileInPage(file);
  expect(imported).toEqual({ id: expect.stringMatching(/^local-/), url: IMAGE_URL });
  expect(await getUploadedImages()).toEqual([]);
  const event = waitForStoredEvent();
  signInAs('ada');
  useSessionStore.getState().setInitialized();
  expect(await event).toEqual(stored);
  expect(requests).toEqual(['GET /api/upload/by-hash', 'POST /api/upload']);
  expect(await getUploadedImages()).toEqual([]);
});

test.each([
  ['the service refuses', () => new Response(null, { status: 503 })],
  ['there is no connection', () => Response.error()],
])('when %s, the page keeps the image and uploads it later', async (_, upload) => {
  signInAs('ada');
  mockService(upload);
  const { id, sent } = await importFileInPage(file);
  await sent;
  expect(await getUploadedImages(100, 'ada')).toMatchObject([{ id, storageUserId: 'ada' }]);
  expect(await getPendingUploads('ada')).toMatchObject([{ filename: 'moon.png', retryCount: 0 }]);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});

test('an image whose user signs out during the import is neither shown to the next user nor uploaded', async () => {
  signInAs('ada');
  const account = captureAccount();
  mockService(
    () => Response.error(),
    () => {
      signInAs('bob');
      return Response.json({ found: false });
    },
  );
  await (await importFileInPage(file, { account })).sent;
  await expect(importFileInPage(file, { account })).rejects.toThrow('account'); // the second file of a batch
  expect(requests).toEqual(['GET /api/upload/by-hash']);
  expect(await getUploadedImages(100, 'ada')).toHaveLength(1);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});

test("a file that isn't an image is rejected", async () => {
  await expect(importFileInPage(new File(['x'], 'notes.png', { type: 'image/png' }))).rejects.toThrow('notes.png');
  expect(await getUploadedImages()).toEqual([]);
});

test("an image that can't be stored is usable until the page closes", async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('No storage in private windows', 'SecurityError');
  });
  expect(await importFileInPage(file)).toMatchObject({ url: IMAGE_URL });
  await expect(importFileInPage(file, { mustBeStored: true })).rejects.toThrow('IndexedDB');

  signInAs('ada');
  const event = waitForStoredEvent();
  expect(await importFileInPage(file)).toMatchObject({ url: IMAGE_URL });
  expect(await event).toEqual(stored);
  expect(await importFileInPage(file, { mustBeStored: true })).toEqual({ id: 'up_1', url: image.imageUrl });
});

test.each([
  ['is being uploaded', 0],
  ['is waiting for another upload attempt', 1],
])('an image that %s is uploaded only once, even when the AI is about to edit it', async (_, failures) => {
  signInAs('ada');
  let [isKept, left] = [false, failures];
  const upload = () => {
    if (left-- > 0) return Response.error();
    isKept = true;
    return Response.json({ cloudSynced: true, image });
  };
  mockService(upload, () => Response.json(isKept ? { found: true, image } : { found: false }));
  const { sent } = await importFileInPage(file);
  if (failures > 0) await sent;
  const source = await uploadEditSource({ url: IMAGE_URL, imageId: null }, captureAccount());
  expect(source).toEqual({ kind: 'library', id: 'up_1', url: image.imageUrl });
  expect(requests.filter((request) => request === 'POST /api/upload')).toHaveLength(failures + 1);
  expect(await getPendingUploads('ada')).toEqual([]);
});
