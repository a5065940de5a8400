import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { useSessionStore } from '@/stores/session';
import { useSubscriptionStore } from '@/stores/subscription';
import { sampleSession } from '@/stores/testing/test-session';
import { waitForPageSettled } from '../page/settled';
import { syncManager } from '../page-db/sync-manager';
import { downloadFinishedImage, downloadResultsOfFreeUser, runWebDownloadSyncPolicy } from './page-downloads';

const generationMeta = { userDescription: 'A fox', usage: null, subUsage: null, styles: [] };
const result = { id: 'ai_1', url: '/cloud/ai_1.png', createdAt: 1_767_225_600_000, generationMeta };
const upload = { id: 'up_1', type: 'uploaded', imageUrl: '/cloud/up_1.png', filename: 'a.png', fileSize: 9 };
let isGracePeriod: boolean;
/** The service's response to a request for the uploads from `offset` on. */
let listUploads: (offset: number) => Response;
let cancel = () => {};
const manager = { start: vi.fn(), stop: vi.fn(), results: vi.fn(), uploads: vi.fn(), download: vi.fn() };

beforeAll(() => waitForPageSettled());
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(syncManager, 'startSync').mockImplementation(manager.start);
  vi.spyOn(syncManager, 'stop').mockImplementation(manager.stop);
  vi.spyOn(syncManager, 'syncFromCloudResults').mockImplementation(manager.results);
  vi.spyOn(syncManager, 'syncUploadedImagesFromCloud').mockImplementation(manager.uploads);
  vi.spyOn(syncManager, 'queueDownload').mockImplementation(manager.download);
  const realFetch = window.fetch.bind(window);
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    if (input === '/api/subscription/grace-period') return Response.json({ isActive: isGracePeriod });
    const offset = /^\/api\/upload\?limit=100&offset=(\d+)$/.exec(String(input))?.[1];
    if (offset) return listUploads(Number(offset));
    return realFetch(input, options);
  });
  useSessionStore.getState().setSession(sampleSession('ada'));
  for (const mock of Object.values(manager)) mock.mockClear();
});
afterEach(() => {
  cancel();
  useSessionStore.getState().setSession(null);
  vi.restoreAllMocks();
});

test("free users' AI images are stored in the page", async () => {
  cancel = runWebDownloadSyncPolicy('ada', 0);
  await expect.poll(() => manager.start.mock.calls).toEqual([['ada']]);
  await downloadResultsOfFreeUser([result]);
  const image = { id: 'ai_1', url: result.url, createdAt: result.createdAt, displayName: 'A fox', prompt: 'A fox' };
  expect(manager.results.mock.calls).toEqual([[[expect.objectContaining(image)], 'ada']]);
  await downloadFinishedImage(result);
  const metadata = { createdAt: result.createdAt, prompt: 'A fox' };
  expect(manager.download.mock.calls).toEqual([['ai_1', result.url, metadata, true]]);
  expect(manager.stop).not.toHaveBeenCalled();
});

test("paying users' uploads are stored in the page, but only in the grace period", async () => {
  useSubscriptionStore.setState({ subscription: { tier: 200, status: 'active' } });
  await downloadResultsOfFreeUser([result]);
  await downloadFinishedImage(result);
  isGracePeriod = false;
  cancel = runWebDownloadSyncPolicy('ada', 200);
  await expect.poll(() => manager.stop.mock.calls.length).toBe(1);
  await expect.poll(() => vi.mocked(window.fetch).mock.calls.length).toBe(1);
  cancel();
  isGracePeriod = true;
  listUploads = (offset) => Response.json({ images: [{ ...upload, id: `up_${offset}` }], total: 2 });
  cancel = runWebDownloadSyncPolicy('ada', 200);
  await expect.poll(() => manager.start.mock.calls).toEqual([['ada']]);
  const image = { url: '/cloud/up_1.png', filename: 'a.png', fileSize: 9 };
  const images = ['up_0', 'up_1'].map((id) => expect.objectContaining({ ...image, id }));
  expect(manager.uploads.mock.calls).toEqual([[images, 'ada']]);
  // Started with an empty queue, the manager would skip all exports.
  expect(manager.uploads).toHaveBeenCalledBefore(manager.start);
  expect([manager.results, manager.download].flatMap(({ mock }) => mock.calls)).toEqual([]);
});

test('in the grace period, downloads start only after the uploads have been listed', async () => {
  isGracePeriod = true;
  const requested = vi.fn();
  listUploads = () => {
    requested();
    return new Response(null, { status: 503 });
  };
  cancel = runWebDownloadSyncPolicy('ada', 200);
  await expect.poll(() => requested.mock.calls.length).toBe(1);
  await new Promise((resolve) => setTimeout(resolve));
  expect([manager.start, manager.uploads].flatMap(({ mock }) => mock.calls)).toEqual([]);
});

test('the desktop application leaves all downloads to its host', async () => {
  installFakeBridge();
  cancel = runWebDownloadSyncPolicy('ada', 0);
  await downloadResultsOfFreeUser([result]);
  await downloadFinishedImage(result);
  expect(Object.values(manager).flatMap(({ mock }) => mock.calls)).toEqual([]);
});
