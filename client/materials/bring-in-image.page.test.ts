import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { captureAccount } from '../account/account-scope';
import { getPendingUploads, getUploadedImages } from '../page-db/materials-db';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { bringInImage } from './bring-in-image';

const file = new File(['picture'], 'moon.png', { type: 'image/png' });
const image = { id: 'up_1', imageUrl: '/api/static/image/up_1' };
const signInAs = (userId: string | null) =>
  useSessionStore.getState().setSession(userId === null ? null : sampleSession(userId));

let requests: string[];

/** The service, which knows nobody's pictures yet. */
function answer(upload: () => Response, found = false) {
  requests = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const [path] = String(input).split('?');
    requests.push(`${options?.method ?? 'GET'} ${path}`);
    return path === '/api/upload/by-hash' ? Response.json({ found, image }) : upload();
  });
}

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
  await clearPageDatabases();
  localStorage.clear();
  answer(() => Response.json({ cloudSynced: true, image }));
});
afterEach(() => {
  signInAs(null);
  vi.restoreAllMocks();
});

test('the image of a guest stays in the page, once', async () => {
  const brought = await bringInImage(file, captureAccount());
  expect(brought).toEqual({ id: expect.stringMatching(/^local-/), url: `data:image/png;base64,${btoa('picture')}` });
  expect((await bringInImage(file, captureAccount())).id).toBe(brought.id);
  expect(await getUploadedImages()).toMatchObject([{ id: brought.id, filename: 'moon.png', storageUserId: 'guest' }]);
  expect(requests).toEqual([]);
});

test('that of a user goes into the account, or stays there', async () => {
  signInAs('ada');
  const expected = { id: 'up_1', url: image.imageUrl };
  expect(await bringInImage(file, captureAccount(), { mayReuse: true })).toEqual(expected);
  expect(requests).toEqual(['GET /api/upload/by-hash', 'POST /api/upload']);
  answer(() => Response.error(), true);
  expect(await bringInImage(file, captureAccount(), { mayReuse: true })).toEqual(expected);
  expect(await getUploadedImages(100, 'ada')).toEqual([]);
});

test.each([
  ['the service refuses', () => new Response(null, { status: 503 })],
  ['there is no connection', () => Response.error()],
])('when %s, the page keeps it and sends it later', async (_, upload) => {
  signInAs('ada');
  answer(upload);
  const { id } = await bringInImage(file, captureAccount());
  expect(await getUploadedImages(100, 'ada')).toMatchObject([{ id, storageUserId: 'ada' }]);
  expect(await getPendingUploads('ada')).toMatchObject([{ filename: 'moon.png', retryCount: 0 }]);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});

test('nothing goes into the account of somebody who has signed in meanwhile', async () => {
  signInAs('ada');
  const account = captureAccount();
  signInAs('bob');
  await bringInImage(file, account);
  expect(requests).toEqual([]);
  expect(await getUploadedImages(100, 'ada')).toHaveLength(1);
  expect(await getUploadedImages(100, 'bob')).toEqual([]);
});
