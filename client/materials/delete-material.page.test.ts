import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { paintImage } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { deleteSheetInCloud } from '../iconset/deleted-sets';
import { deleteUploadedCopies } from '../page-db/delete-image';
import { addHistoryEntry, getHistoryEntries } from '../page-db/history-db';
import {
  addPendingUpload,
  addUploadedImage,
  getPendingUploads,
  hasLocalBlob,
  saveAIImageBlob,
} from '../page-db/materials-db';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { desktopCloudSyncManager } from '../sync/cloud-sync-manager';
import { deleteMaterial, deleteMaterials } from './delete-material';
import { importFileInPage } from './import-in-page';
import {
  type DeletedMaterial,
  MATERIAL_DELETED_EVENT,
  onMaterialsDeleted,
  RECENT_MATERIALS_UPDATE_EVENT,
} from './material-events';

beforeEach(() => {
  vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();
});
afterEach(() => vi.restoreAllMocks());

const listIds = ({ id, localId, remoteId }: DeletedMaterial) =>
  Object.entries({ id, localId, remoteId }).flatMap(([name, value]) => (value ? `${name}:${value}` : []));

/** Installs a host with one image, `mat_1`, which is `cloud_1` in the cloud. The cloud also has `cloud_2`. */
function open() {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'materials.deleteAll': (ids) =>
      ids
        .filter((id) => ['mat_1', 'cloud_1'].includes(id))
        .map((id) => ({ id, localId: 'mat_1', remoteId: 'cloud_1' })),
    'api.request': ({ url }) => sampleResponse({}, url.endsWith('?id=cloud_2') ? 200 : 404),
  });
  const events: unknown[] = [];
  const listen = (event: Event) =>
    events.push(event instanceof CustomEvent ? listIds(event.detail).join(' ') : 'refresh');
  for (const name of [MATERIAL_DELETED_EVENT, RECENT_MATERIALS_UPDATE_EVENT]) {
    window.addEventListener(name, listen);
    onTestFinished(() => window.removeEventListener(name, listen));
  }
  vi.spyOn(console, 'error').mockReturnValue();
  return { host, events };
}

test.each([
  ['mat_1', { isDeleted: true, events: ['id:mat_1 remoteId:cloud_1', 'refresh'], syncs: 1, requests: 0 }],
  ['cloud_1', { isDeleted: true, events: ['id:cloud_1 localId:mat_1', 'refresh'], syncs: 1, requests: 0 }],
  ['cloud_2', { isDeleted: true, events: ['id:cloud_2', 'refresh'], syncs: 0, requests: 1 }],
  ['cloud_3', { isDeleted: false, events: [], syncs: 0, requests: 1 }],
  ['mat_9', { isDeleted: false, events: [], syncs: 0, requests: 0 }],
])('deletes %s wherever it is stored, and announces that only when it has succeeded', async (id, expected) => {
  const { host, events } = open();
  const isDeleted = await deleteMaterial(id, 'ai');
  const syncs = vi.mocked(desktopCloudSyncManager.startFullSync).mock.calls.length;
  const requests = host.calls('api.request').length;
  expect({ isDeleted, events, syncs, requests }).toEqual(expected);
});

test('deleting several materials makes panels reload once, and returns those that were deleted', async () => {
  const { events } = open();
  const ids = ['mat_1', 'mat_9', 'cloud_2'];
  const deleted = await deleteMaterials(ids.map((id) => ({ id, type: 'uploaded' })));
  expect(deleted.map(({ id }) => id)).toEqual(['mat_1', 'cloud_2']);
  expect(events.toSorted()).toEqual(['id:cloud_2', 'id:mat_1 remoteId:cloud_1', 'refresh']);
  expect(events.at(-1)).toBe('refresh');
});

test('lists are notified of many deletions at once, and the host gets them in batches', async () => {
  const { host } = open();
  const notifications: ReadonlySet<string>[] = [];
  const end = new AbortController();
  onTestFinished(() => end.abort());
  onMaterialsDeleted((ids) => notifications.push(ids), end.signal);
  const progress: number[] = [];
  const ids = Array.from({ length: 1000 }, () => 'cloud_1');
  await deleteMaterials(
    ids.map((id) => ({ id, type: 'ai' })),
    (done) => progress.push(done),
  );
  expect(notifications).toEqual([new Set(['cloud_1', 'mat_1'])]);
  expect(progress.at(-1)).toBe(1000);
  expect(host.calls('materials.deleteAll').length).toBeLessThan(20);
});

test.each([
  [200, true],
  [404, true],
  [500, false],
])('without a host, a response with status %i deletes the local copy: %s', async (status, isDeleted) => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(null, { status }));
  await clearPageDatabases();
  for (const id of ['cloud_1', 'sheet_1']) await saveAIImageBlob(id, new Blob(['copy']), 'ada');
  expect(await deleteMaterial('cloud_1', 'ai')).toBe(isDeleted);
  await deleteSheetInCloud('sheet_1', 'ada').catch(() => {});
  expect([await hasLocalBlob('cloud_1'), await hasLocalBlob('sheet_1')]).toEqual([!isDeleted, !isDeleted]);
});

const SAMPLE_EXPORT = {
  timestamp: 1,
  imageName: 'Rocket',
  imagePreview: '',
  selectedPresets: ['ios'],
  processingOptions: createDefaultProcessingOptions(),
  generatedIconsCount: 15,
  aiGeneratedImageId: null,
};

test('without a host, deleting an image also deletes its exports, and cancels its pending upload', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await clearPageDatabases();
  useSessionStore.getState().reset();
  useSessionStore.getState().setInitialized();
  const image = await (await fetch(paintImage(4, 4, () => {}))).blob();
  const file = new File([image], 'rocket.png', { type: 'image/png' });
  const { id } = await importFileInPage(file);
  await addPendingUpload(file, null, 'No network');
  await addPendingUpload(new File(['other'], 'other.png'), null, 'No network');
  for (const sourceImageId of [id, 'other']) await addHistoryEntry({ ...SAMPLE_EXPORT, sourceImageId });
  expect(await deleteMaterial(id, 'uploaded')).toBe(true);
  expect((await getPendingUploads()).map(({ filename }) => filename)).toEqual(['other.png']);
  expect((await getHistoryEntries()).map(({ sourceImageId }) => sourceImageId)).toEqual(['other']);
});

test('without a host, an image uploaded since a panel listed it is deleted from the account, with its exports', async () => {
  const { setSession } = useSessionStore.getState();
  onTestFinished(() => setSession(null));
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  const request = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response());
  await clearPageDatabases();
  setSession(sampleSession('ada'));
  await addPendingUpload(new File(['rocket'], 'rocket.png', { type: 'image/png' }), 'ada', '');
  const [upload] = await getPendingUploads('ada');
  if (!upload) throw new Error('The upload is missing.');
  const size = { width: 1, height: 1 };
  await addUploadedImage({ ...upload, ...size, id: 'local-1', imageUrl: upload.imageDataUrl }, 'ada');
  await addHistoryEntry({ ...SAMPLE_EXPORT, sourceImageId: 'local-1' }, 'ada');
  await deleteUploadedCopies(upload, 'up_1');
  const onDeleted = vi.fn((event: WindowEventMap[typeof MATERIAL_DELETED_EVENT]) => listIds(event.detail));
  window.addEventListener(MATERIAL_DELETED_EVENT, onDeleted, { once: true });

  expect(await deleteMaterial('local-1', 'uploaded')).toBe(true);
  expect(onDeleted).toHaveReturnedWith(['id:up_1', 'localId:local-1']);
  expect(request).toHaveBeenCalledWith('/api/upload?id=up_1', expect.objectContaining({ method: 'DELETE' }));
  expect(await getHistoryEntries(null, 'ada')).toEqual([]);
});
