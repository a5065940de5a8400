import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import {
  MATERIAL_STORED_EVENT,
  RECENT_MATERIALS_UPDATE_EVENT,
  type StoredMaterial,
} from '../materials/material-events';
import { readNote, writeNote } from '../page/notes';
import { waitForPageSettled } from '../page/settled';
import { deletePageImage } from './delete-image';
import { addHistoryEntry } from './history-db';
import {
  addPendingUpload,
  addUploadedImage,
  getPendingUploads,
  getUploadedImages,
  removePendingUpload,
  updateUploadedImageDisplayName,
} from './materials-db';
import { addPendingExport, sendPendingExports } from './pending-exports';
import { checkAndProcessPendingUploads, stopPendingUploadProcessor } from './pending-uploads';
import { clearPageDatabases } from './testing/clear-page-databases';

const MINUTE = 60_000;
const { setSession } = useSessionStore.getState();
const onUpdate = vi.fn();
let log: unknown[][];
/** Name, type and content of each uploaded file. */
let sent: string[];
let exported: unknown[];
let renamed: unknown[];
let deleted: string[];
let findByHash: () => Promise<Response>;
let respondToRename: () => Response;
let respondToExport: (exportId: unknown) => Response;
let respondToUpload: (name: string) => Promise<Response>;

beforeAll(() => waitForPageSettled());
beforeEach(async () => {
  log = [];
  sent = [];
  exported = [];
  renamed = [];
  deleted = [];
  findByHash = async () => Response.json({ found: false });
  respondToRename = () => Response.json({});
  respondToUpload = async () => Response.json({ cloudSynced: true });
  respondToExport = () => Response.json({ generation: { id: 'gen_1' } });
  const realFetch = window.fetch.bind(window);
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const path = String(input);
    if (path === '/api/user/preferences') return Response.json({ preferences: {} });
    if (path.startsWith('/api/upload/by-hash?hash=')) return findByHash();
    if (options?.method === 'DELETE') {
      deleted.push(path.replace('/api/upload?id=', ''));
      return Response.json({ success: true });
    }
    if (path === '/api/materials/rename') {
      renamed.push(JSON.parse(String(options?.body)));
      return respondToRename();
    }
    if (path === '/api/history') {
      const entry = JSON.parse(String(options?.body));
      exported.push(entry);
      return respondToExport(entry.exportId);
    }
    if (path !== '/api/upload' || !(options?.body instanceof FormData)) return realFetch(input, options);
    const file = options.body.get('file');
    const name = file instanceof File ? `${file.name} ${file.type} ${await file.text()}` : '';
    sent.push(name);
    return respondToUpload(name);
  });
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation((...words) => log.push(words));
  }
  await clearPageDatabases();
  await writeNote('user:ada', 'pending-exports', null);
  onUpdate.mockClear();
  window.addEventListener(RECENT_MATERIALS_UPDATE_EVENT, onUpdate);
  setSession(sampleSession('ada'));
});
afterEach(() => {
  stopPendingUploadProcessor();
  setSession(null);
  window.removeEventListener(RECENT_MATERIALS_UPDATE_EVENT, onUpdate);
  vi.restoreAllMocks();
});

async function queue(names: readonly string[], userId = 'ada') {
  for (const name of names) await addPendingUpload(new File([name], `${name}.png`, { type: 'image/png' }), userId, '');
}

function passTime(milliseconds: number) {
  const now = Date.now() + milliseconds;
  vi.spyOn(Date, 'now').mockImplementation(() => now);
}

const hasLogged = (text: string) =>
  expect.poll(() => log.map((words) => words.join(' ')).find((line) => line.includes(text))).toBeTruthy();

/** Stores an image like an import whose upload has failed. */
async function storeImage(id: string, userId: string) {
  const [upload] = await getPendingUploads(userId);
  const file = { filename: 'a.png', fileSize: 1, mimeType: 'image/png', fileHash: upload?.fileHash ?? null };
  await addUploadedImage({ ...file, id, imageUrl: 'data:,a', width: 1, height: 1, createdAt: new Date() }, userId);
}

test.each([
  [true, []],
  [false, ['local-a']],
])('after an upload that returned cloudSynced: %s, the page still has the images %j', async (cloudSynced, left) => {
  await queue(['a']);
  await storeImage('local-a', 'ada');
  passTime(MINUTE);
  respondToUpload = async () => Response.json({ cloudSynced });
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => onUpdate.mock.calls.length).toBe(1);
  expect(await getPendingUploads('ada')).toEqual([]);
  expect((await getUploadedImages(9, 'ada')).map(({ id }) => id)).toEqual(left);
});

async function storeExport(exportId: string, sourceImageId: string) {
  const images = { imagePreview: 'data:,a', sourceImageId, aiGeneratedImageId: null };
  const processingOptions = createDefaultProcessingOptions();
  const choice = { selectedPresets: ['ios'], processingOptions, generatedIconsCount: 3 };
  await addHistoryEntry({ exportId, timestamp: 1, imageName: 'Moon', ...images, ...choice }, 'ada');
  await addPendingExport(exportId, 'user:ada');
}

test("an export that the account refuses doesn't hold up the next ones", async () => {
  await storeExport('export_1', 'up_1');
  await storeExport('export_2', 'up_2');
  respondToExport = (id) =>
    id === 'export_1'
      ? Response.json({ error: 'No such image' }, { status: 404 })
      : Response.json({ generation: { id: 'gen_2' } });
  await sendPendingExports('ada');
  expect(exported).toMatchObject([{ exportId: 'export_1' }, { exportId: 'export_2' }]);
  expect(await readNote('user:ada', 'pending-exports')).toBe('export_1');
});

test('an export is sent once its image has been uploaded', async () => {
  await queue(['a']);
  await storeImage('local-a', 'ada');
  await storeExport('export_1', 'local-a');
  await sendPendingExports('ada');
  expect(exported).toEqual([]);

  passTime(MINUTE);
  respondToUpload = async () => Response.json({ cloudSynced: true, image: { id: 'up_1', imageUrl: '/api/a.png' } });
  await checkAndProcessPendingUploads('ada');
  const entry = { exportId: 'export_1', displayName: 'Moon', sourceImageId: 'up_1', presets: ['ios'], iconCount: 3 };
  await expect.poll(() => exported).toMatchObject([entry]);
  await expect.poll(() => readNote('user:ada', 'pending-exports')).toBeNull();
});

test('an image that is renamed during its upload keeps the new name, even if the service fails once', async () => {
  await queue(['a']);
  await storeImage('local-a', 'ada');
  passTime(MINUTE);
  respondToUpload = async () => {
    await updateUploadedImageDisplayName('local-a', 'Moon', 'ada');
    return Response.json({ cloudSynced: true, image: { id: 'up_1', imageUrl: '/api/a.png' } });
  };
  const announced = new Promise<StoredMaterial>((resolve) =>
    window.addEventListener(MATERIAL_STORED_EVENT, ({ detail }) => resolve(detail), { once: true }),
  );
  respondToRename = () => new Response(null, { status: 503 });
  await checkAndProcessPendingUploads('ada');
  await expect.poll(async () => (await getPendingUploads('ada'))[0]?.retryCount).toBe(1);
  respondToRename = () => Response.json({});
  passTime(2 * MINUTE);
  await checkAndProcessPendingUploads('ada');
  expect(await announced).toMatchObject({ id: 'up_1', displayName: 'Moon' });
  const rename = { materialId: 'up_1', materialType: 'uploaded', displayName: 'Moon' };
  expect(renamed).toEqual([rename, rename]);
});

test.each([
  ['deletes a copy made by this upload', false, ['up_1']],
  ['keeps a copy that another device had uploaded before', true, []],
])('deleting an image during its upload %s', async (_, isThere, expected) => {
  await queue(['a']);
  await storeImage('local-a', 'ada');
  passTime(MINUTE);
  const image = { id: 'up_1', imageUrl: '/api/a.png' };
  const respondAfterDeletion = (fields: object) => async () => {
    await deletePageImage('local-a');
    return Response.json({ ...fields, image });
  };
  if (isThere) findByHash = respondAfterDeletion({ found: true });
  else respondToUpload = respondAfterDeletion({ cloudSynced: true });
  await checkAndProcessPendingUploads('ada');
  await hasLogged('Successfully uploaded');
  await expect.poll(() => deleted).toEqual(expected);
});

test('an image whose upload was dropped from a full queue stays in the account', async () => {
  await queue(['a']);
  await storeImage('local-a', 'ada');
  passTime(MINUTE);
  respondToUpload = async () => {
    for (const { id } of await getPendingUploads('ada')) await removePendingUpload(id);
    return Response.json({ cloudSynced: true, image: { id: 'up_1', imageUrl: '/api/a.png' } });
  };
  await checkAndProcessPendingUploads('ada');
  await hasLogged('Successfully uploaded');
  expect([deleted, await getUploadedImages(9, 'ada')]).toEqual([[], []]);
});

test('uploads all files that are due, two at a time, and only those that the account lacks', async () => {
  await queue(['a', 'b', 'c']);
  await queue(['x'], 'bob');
  await checkAndProcessPendingUploads('ada');
  await hasLogged('No uploads ready for retry');
  expect(sent).toEqual([]);

  passTime(MINUTE);
  findByHash = async () => Response.json({ found: sent.length === 1 && !log.flat().includes('b.png') });
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => getPendingUploads('ada')).toEqual([]);
  expect(sent).toEqual(['a.png image/png a', 'c.png image/png c']);
  await expect.poll(() => onUpdate.mock.calls.length).toBe(2);
  expect(await getPendingUploads('bob')).toHaveLength(1);
});

test.each([
  ['Too large', async () => Response.json({ error: 'Too large' }, { status: 413 })],
  ['HTTP 500', async () => Response.json({}, { status: 500 })],
  ['Upload failed', async () => new Response('<html>', { status: 502 })],
  ['No network', () => Promise.reject(new TypeError('No network'))],
])('stores why the upload failed: %s', async (reason, respond) => {
  await queue(['a']);
  passTime(MINUTE);
  respondToUpload = respond;
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => getPendingUploads('ada')).toMatchObject([{ error: reason, retryCount: 1 }]);
  expect(onUpdate).not.toHaveBeenCalled();
});

test.each([
  ['being offline', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['an outage of the service', async () => new Response('<html>', { status: 502 })],
])("%s doesn't use up the attempts, and isn't followed by a request at once", async (_, respond) => {
  const search = vi.fn(respond);
  findByHash = search;
  await queue(['a', 'b', 'c']);
  passTime(MINUTE);
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => search.mock.calls.length).toBe(2);
  await navigator.locks.request('glimbra-pending-uploads', () => {});
  for (let turn = 0; turn < 5; turn++) await new Promise((resolve) => requestIdleCallback(resolve));
  expect(search).toHaveBeenCalledTimes(2);
  findByHash = async () => Response.json({ found: false });
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => sent).toEqual(['a.png image/png a', 'b.png image/png b', 'c.png image/png c']);
});

test('drops a file that the service will never accept', async () => {
  await queue(['a']);
  passTime(MINUTE);
  respondToUpload = async () => Response.json({ error: 'No image' }, { status: 415 });
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => getPendingUploads('ada')).toEqual([]);
  expect(onUpdate).not.toHaveBeenCalled();
});

test.each<[string, () => void]>([
  ['another user has signed in', () => setSession(sampleSession('bob'))],
  ['uploads have been stopped', stopPendingUploadProcessor],
])('sends no further file once %s', async (_, change) => {
  await queue(['a', 'b']);
  passTime(MINUTE);
  respondToUpload = async () => {
    change();
    return Response.json({});
  };
  await checkAndProcessPendingUploads('ada');
  await expect.poll(() => getPendingUploads('ada')).toHaveLength(1);
  await expect.poll(() => onUpdate.mock.calls.length).toBe(1);
  expect(sent).toEqual(['a.png image/png a']);
});
