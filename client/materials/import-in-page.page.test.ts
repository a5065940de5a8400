import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { uploadEditSource } from '@/components/ai/tools/ai-edit/upload-source';
import { paintPicture } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { captureAccount } from '../account/account-scope';
import { getPendingUploads, getUploadedImages } from '../page-db/materials-db';
import { stopPendingUploadProcessor } from '../page-db/pending-uploads';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { importFileInPage } from './import-in-page';
import { MATERIAL_STORED_EVENT } from './material-events';

const PICTURE = paintPicture(12, 8, (context) => context.fillRect(0, 0, 6, 8));
const image = { id: 'up_1', imageUrl: '/api/static/image/up_1' };
const realFetch = window.fetch.bind(window);
const signInAs = (userId: string) => useSessionStore.getState().setSession(sampleSession(userId));

let file: File;
let requests: string[];

/** The service, which knows nobody's pictures yet. */
function answer(
  upload: () => Response,
  find: () => Response | Promise<Response> = () => Response.json({ found: false }),
) {
  requests = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const [path] = String(input).split('?');
    if (path === '/api/user/preferences') return Response.json({ preferences: {} });
    if (!path?.startsWith('/api/')) return realFetch(input, options);
    if (path === '/api/upload/use') return Response.json({}); // comes a moment later, maybe from the test before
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
  file = new File([await (await fetch(PICTURE)).blob()], 'moon.png', { type: 'image/png' });
  answer(() => Response.json({ cloudSynced: true, image }));
});
afterEach(() => {
  stopPendingUploadProcessor();
  useSessionStore.getState().reset();
  vi.restoreAllMocks();
});

test('the image of a guest stays in the page, once', async () => {
  const imported = await importFileInPage(file);
  expect(imported).toEqual({ id: expect.stringMatching(/^local-/), url: PICTURE });
  expect((await importFileInPage(file)).id).toBe(imported.id);
  const kept = { id: imported.id, filename: 'moon.png', width: 12, height: 8, storageUserId: 'guest' };
  expect(await getUploadedImages()).toMatchObject([kept]);
  expect(requests).toEqual([]);
});

const hearStored = () =>
  new Promise<unknown>((resolve) =>
    window.addEventListener(MATERIAL_STORED_EVENT, ({ detail }) => resolve(detail), { once: true }),
  );
const stored = { id: 'up_1', url: image.imageUrl, displayName: 'moon', formerUrl: PICTURE };

test('that of a user is there at once, and goes into the account, unless it is there already', async () => {
  signInAs('ada');
  const service = Promise.withResolvers<Response>();
  const sent = vi.fn(() => Response.json({ cloudSynced: true, image }));
  answer(sent, () => service.promise);
  const told = hearStored();
  const imported = await importFileInPage(file);
  expect(imported).toMatchObject({ id: expect.stringMatching(/^local-/), url: PICTURE });
  expect(await getUploadedImages(100, 'ada')).toMatchObject([{ id: imported.id }]);
  expect(sent).not.toHaveBeenCalled();
  service.resolve(Response.json({ found: false }));
  expect(await told).toEqual(stored);
  await imported.sent;
  expect(requests).toEqual(['GET /api/upload/by-hash', 'POST /api/upload']);
  expect(await getUploadedImages(100, 'ada')).toEqual([]);

  answer(sent, () => Response.json({ found: true, image }));
  const toldAgain = hearStored();
  await (await importFileInPage(file)).sent;
  expect(await toldAgain).toEqual(stored);
  expect(sent).toHaveBeenCalledOnce();
});

test('what a guest left goes into the account that takes it, and stays for all others', async () => {
  const { id } = await importFileInPage(file);
  signInAs('ada');
  const imported = await importFileInPage(file);
  expect(imported.id).toBe(id);
  await imported.sent;
  const seenBy = async (userId: string | null) => (await getUploadedImages(100, userId)).map((one) => one.id);
  expect([await seenBy('ada'), await seenBy('bob'), await seenBy(null)]).toEqual([[], [id], [id]]);
});

test('what comes before it is known who is there is shown at once, and stored for whoever that is', async () => {
  useSessionStore.getState().reset();
  const imported = await importFileInPage(file);
  expect(imported).toEqual({ id: expect.stringMatching(/^local-/), url: PICTURE });
  expect(await getUploadedImages()).toEqual([]);
  const told = hearStored();
  signInAs('ada');
  useSessionStore.getState().setInitialized();
  expect(await told).toEqual(stored);
  expect(requests).toEqual(['GET /api/upload/by-hash', 'POST /api/upload']);
  expect(await getUploadedImages()).toEqual([]);
});

test.each([
  ['the service refuses', () => new Response(null, { status: 503 })],
  ['there is no connection', () => Response.error()],
])('when %s, the page keeps it and sends it later', async (_, upload) => {
  signInAs('ada');
  answer(upload);
  const { id, sent } = await importFileInPage(file);
  await sent;
  expect(await getUploadedImages(100, 'ada')).toMatchObject([{ id, storageUserId: 'ada' }]);
  expect(await getPendingUploads('ada')).toMatchObject([{ filename: 'moon.png', retryCount: 0 }]);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});

test('nothing of somebody who has left shows up, or goes into the next account', async () => {
  signInAs('ada');
  const account = captureAccount();
  answer(
    () => Response.error(),
    () => {
      signInAs('bob');
      return Response.json({ found: false });
    },
  );
  await (await importFileInPage(file, { account })).sent;
  await expect(importFileInPage(file, { account })).rejects.toThrow('account'); // the second of several
  expect(requests).toEqual(['GET /api/upload/by-hash']);
  expect(await getUploadedImages(100, 'ada')).toHaveLength(1);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});

test('what is no picture is refused', async () => {
  await expect(importFileInPage(new File(['x'], 'notes.png', { type: 'image/png' }))).rejects.toThrow('notes.png');
  expect(await getUploadedImages()).toEqual([]);
});

test('an image that can be stored nowhere is there as long as the page', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('No storage in private windows', 'SecurityError');
  });
  expect(await importFileInPage(file)).toMatchObject({ url: PICTURE });
  await expect(importFileInPage(file, { mustBeKept: true })).rejects.toThrow('IndexedDB');

  signInAs('ada');
  const told = hearStored();
  expect(await importFileInPage(file)).toMatchObject({ url: PICTURE });
  expect(await told).toEqual(stored);
  expect(await importFileInPage(file, { mustBeKept: true })).toEqual({ id: 'up_1', url: image.imageUrl });
});

test.each([
  ['is on its way', 0],
  ['waits for another try', 1],
])('an image that %s is in the account once, also when the AI is to edit it', async (_, failures) => {
  signInAs('ada');
  let [isKept, left] = [false, failures];
  const upload = () => {
    if (left-- > 0) return Response.error();
    isKept = true;
    return Response.json({ cloudSynced: true, image });
  };
  answer(upload, () => Response.json(isKept ? { found: true, image } : { found: false }));
  const { sent } = await importFileInPage(file);
  if (failures > 0) await sent;
  const source = await uploadEditSource({ url: PICTURE, imageId: null }, captureAccount());
  expect(source).toEqual({ kind: 'library', id: 'up_1', url: image.imageUrl });
  expect(requests.filter((request) => request === 'POST /api/upload')).toHaveLength(failures + 1);
  expect(await getPendingUploads('ada')).toEqual([]);
});
