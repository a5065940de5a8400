// Switches "Cloud Sync" off before every single request of each operation that uploads images or exports.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { uploadEditSource } from '@/components/ai/tools/ai-edit/upload-source';
import { recordExportHistory } from '@/components/editor/export/record-export';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { DesktopHistoryEntry } from '@/desktop/shared/editor-records';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { readServerPreferences } from '@/lib/preferences/server-preferences';
import { paintImage } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { captureAccount } from '../account/account-scope';
import { waitForPageSettled } from '../page/settled';
import { addHistoryEntry } from '../page-db/history-db';
import { addPendingUpload } from '../page-db/materials-db';
import { addPendingExport, sendPendingExports } from '../page-db/pending-exports';
import { checkAndProcessPendingUploads, stopPendingUploadProcessor } from '../page-db/pending-uploads';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { syncLocalHistoryToCloud } from '../sync/sync-history';
import { createSyncProgress } from '../sync/sync-progress';
import { SyncRun } from '../sync/sync-run';
import { importFileInPage } from './import-in-page';
import { importBlobToDesktopMaterial } from './import-material';
import { syncDesktopMaterialToCloud } from './sync-material';

const IMAGE_URL = paintImage(4, 4, (context) => context.fillRect(0, 0, 2, 4));
const realFetch = window.fetch.bind(window);
const ADA = 'user:ada';

let image: Blob;
let isAllowed: boolean;
/** The number of requests so far, and the one before which "Cloud Sync" is switched off. */
let count: number;
let switchAt: number;
/** For each image or export stored in the account: whether "Cloud Sync" was on at that time. */
let storedWhileAllowed: boolean[];

/** Mocks the service. Requests that store something can't be stopped, so they never switch "Cloud Sync" off. */
function respond(method: string, path: string, isTemporary: boolean): object {
  const isKept = method === 'POST' && !isTemporary && ['/api/upload', '/api/history'].includes(path);
  count += 1;
  if (count === switchAt && !isKept) isAllowed = false;
  if (isKept) storedWhileAllowed.push(isAllowed);
  if (path === '/api/user/preferences') return { preferences: { privacy_cloud_sync: String(isAllowed) } };
  if (path === '/api/history') return { generation: { id: `gen_${count}` } };
  if (isTemporary) return { temporary: true, r2Key: 'tmp/1' };
  if (path === '/api/upload/by-hash') return { found: false };
  return { cloudSynced: true, image: { id: `up_${count}`, imageUrl: '/api/static/image/up' } };
}

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  image = await (await realFetch(IMAGE_URL)).blob();
  vi.spyOn(window, 'fetch').mockImplementation(async (input, { method = 'GET', body } = {}) => {
    const [path = ''] = String(input).split('?');
    const isTemporary = body instanceof FormData && body.has('temporary');
    const responseBody = respond(method, path, isTemporary); // reading a local image also counts because it takes time
    return path.startsWith('/api/') ? Response.json(responseBody) : new Response(image);
  });
});
afterEach(() => {
  useSessionStore.getState().reset();
  stopPendingUploadProcessor();
  vi.restoreAllMocks();
});

const processingOptions = createDefaultProcessingOptions();
const snapshot = {
  processingOptions,
  selectedPresets: ['ios'],
  selectedSizes: {},
  customSizes: {},
  currentSourceImageUrl: IMAGE_URL,
  currentSourceImageId: 'up_0',
  currentAiImageId: null,
};
const entry: DesktopHistoryEntry = {
  id: 'export_1',
  namespace: ADA,
  exportId: 'export_1',
  remoteId: null,
  displayName: 'Moon',
  previewImage: null,
  snapshot,
  createdAt: 1,
  updatedAt: 1,
};

function installHost() {
  const material = sampleMaterial({ namespace: ADA });
  return installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': ({ method, url, body }) => {
      const isTemporary = body.kind === 'formData' && body.fields.some(({ name }) => name === 'temporary');
      return sampleResponse(respond(method, url.split('?')[0] ?? '', isTemporary));
    },
    'materials.list': [material],
    'materials.importBytes': material,
    'sync.getMaterialByRemoteId': material,
    'sync.isRemoteDeleted': false,
    'sync.importRemoteMaterial': ({ remoteId }) => ({ ...material, remoteId }),
    'sync.createRemoteHistory': entry,
    'history.restore': entry,
    'history.create': entry,
  });
}

const record = { displayName: 'Moon', previewImage: null, snapshot, iconCount: 1 };
const ofNewImage = { ...record, snapshot: { ...snapshot, currentSourceImageId: 'mat_1' } };
const toFile = () => new File([image], 'moon.png', { type: 'image/png' });

test.each<[string, boolean, () => Promise<unknown>]>([
  ['an import', true, () => importBlobToDesktopMaterial(image, { fileName: 'moon.png', syncToCloud: true })],
  ['the copy of an earlier import', true, () => syncDesktopMaterialToCloud(sampleMaterial({ namespace: ADA }))],
  ['an export', true, () => recordExportHistory(installHost().bridge, ofNewImage, captureAccount())],
  [
    'an earlier export',
    true,
    () => {
      const { bridge } = installHost();
      const run = new SyncRun(
        { ...bridge, sync: { ...bridge.sync, listHistoryToUpload: async () => ['export_1'] } },
        ADA,
        async () => {},
      );
      return syncLocalHistoryToCloud(run, createSyncProgress('syncing'));
    },
  ],
  ['an image sent to the AI', true, () => uploadEditSource({ url: '/moon.png', imageId: null }, captureAccount())],
  [
    'an image sent to the AI without a host',
    false,
    async () => {
      await addPendingUpload(toFile(), 'ada', '');
      await uploadEditSource({ url: IMAGE_URL, imageId: null }, captureAccount());
    },
  ],
  ['an import without a host', false, () => importFileInPage(toFile())],
  ['an export without a host', false, () => recordExportHistory(null, record, captureAccount())],
  [
    'a retried upload without a host',
    false,
    async () => {
      await addPendingUpload(toFile(), 'ada', '');
      const now = Date.now() + 60_000;
      const clock = vi.spyOn(Date, 'now').mockReturnValue(now);
      await checkAndProcessPendingUploads('ada');
      await expect.poll(() => count).toBeGreaterThan(0);
      clock.mockRestore();
      await navigator.locks.request('glimbra-pending-uploads', () => undefined);
    },
  ],
  [
    'a retried export without a host',
    false,
    async () => {
      const images = { imagePreview: IMAGE_URL, sourceImageId: 'up_0', aiGeneratedImageId: null };
      const choice = { selectedPresets: ['ios'], processingOptions, generatedIconsCount: 1 };
      await addHistoryEntry({ exportId: 'export_1', timestamp: 1, imageName: 'Moon', ...images, ...choice }, 'ada');
      await addPendingExport('export_1', ADA);
      await sendPendingExports('ada');
    },
  ],
])("%s isn't stored in the account once “Cloud Sync” is off", async (_, hasHost, work) => {
  await waitForPageSettled();
  if (hasHost) installHost();
  /** Some uploads continue in the background. */
  const untilQuiet = async () => {
    for (let previousCount = -1; previousCount !== count; ) {
      previousCount = count;
      await new Promise((resolve) => setTimeout(resolve, 150));
    }
  };
  const run = async (moment: number) => {
    await clearPageDatabases();
    localStorage.clear();
    useSessionStore.getState().reset();
    [isAllowed, count, switchAt, storedWhileAllowed] = [true, 0, 0, []];
    useSessionStore.getState().setSession(sampleSession('ada'));
    useSessionStore.getState().setInitialized();
    await readServerPreferences();
    [isAllowed, count, switchAt] = [moment > 0, 0, moment];
    await work();
    await untilQuiet();
    return count;
  };
  const total = await run(Infinity);
  expect(new Set(storedWhileAllowed)).toEqual(new Set([true]));
  for (let moment = 0; moment <= total; moment++) {
    await run(moment);
    expect(storedWhileAllowed, `switched off before request ${moment}`).not.toContain(false);
  }
});
