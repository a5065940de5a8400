// Tests the library's lists with a real host behind the page, and the stand-in service.
import { afterEach, expect, test, vi } from 'vitest';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { DesktopStore } from '@/desktop/main/store/desktop-store';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { toLibraryItem } from '@/lib/materials/desktop-items';
import { openTestService } from '@/service/testing/test-service';
import { useMaterialsStore } from '@/stores/materials';
import { useSessionStore } from '@/stores/session';
import { desktopCloudSyncManager } from '../../sync/cloud-sync-manager';
import { type HostedPage, signIn, startHostedPage } from '../../testing/hosted-page';
import { deleteMaterials } from '../delete-material';
import { dispatchMaterialDeleted, triggerRecentMaterialsUpdate } from '../material-events';
import { renameLibraryMaterial } from './library-actions';
import { openLibrary } from './open-library';

const EMPTY_ACCOUNT = 'empty@glimbra.example';
const store = useMaterialsStore.getState;
const names = () => store().allMaterials.map(({ displayName }) => displayName);

const service = await openTestService();
let closeLibrary = () => {};
afterEach(async () => {
  closeLibrary();
  await endTestHosts();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

async function importImages(page: HostedPage, count: number, name = 'image') {
  for (let index = 0; index < count; index++) {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><title>${name} ${index}</title></svg>`;
    await page.bridge.materials.importBytes({ data: Buffer.from(svg), fileName: `${name}-${index}.svg` });
  }
}

function open(page: HostedPage) {
  page.enter();
  const userId = useSessionStore.getState().session?.user.id ?? null;
  const library = openLibrary({ userId, hasCloudSubscription: userId !== null });
  closeLibrary = library.close;
  return library;
}

test('copies the images of the account to this device without reloading the lists', async () => {
  const page = await startHostedPage(service);
  await importImages(page, 2);
  const { loader } = open(page);
  const reload = vi.spyOn(loader, 'loadFirstPage');
  await vi.waitFor(() => expect(store().pagination.all.isDataLoaded).toBe(true), 10_000);
  const { totalCount } = store().pagination.all;
  expect(totalCount).toBeGreaterThan(26);

  // Scrolls down until everything is loaded, as the view does.
  await vi.waitFor(() => {
    loader.setLastVisible(store().allMaterials.at(-1));
    expect(store().allMaterials.length).toBe(totalCount);
  }, 10_000);
  await vi.waitFor(() => expect(store().allMaterials.every(({ id }) => id.startsWith('mat_'))).toBe(true), 10_000);
  expect(store().allMaterials.length).toBe(totalCount);
  expect(store().pagination.all.totalCount).toBe(totalCount);
  expect(store().aiImages.length + store().uploadedImages.length).toBe(totalCount);
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(reload).not.toHaveBeenCalled();

  await importImages(page, 1, 'later');
  triggerRecentMaterialsUpdate();
  await vi.waitFor(() => expect(names()).toContain('later-0'));
  expect(reload).toHaveBeenCalledOnce();
});

test("images changed while a page of them is copied keep their new names, and deleted ones don't come back", async () => {
  vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();
  const page = await startHostedPage(service);
  const device = page.host.store as DesktopStore;
  const importImage = device.importRemoteMaterial.bind(device);
  let finishCopies = () => {};
  const finished = new Promise<void>((resolve) => {
    finishCopies = resolve;
  });
  const copies: string[] = [];
  vi.spyOn(device, 'importRemoteMaterial').mockImplementation(async (image) => {
    copies.push(image.remoteId);
    if (copies.length > 2) await finished; // only the first two are stored at once
    return importImage(image);
  });
  open(page);
  await vi.waitFor(() => expect(copies.length).toBeGreaterThan(2), 10_000);
  const [renamed = '', ...doomed] = copies.slice(0, 3);
  await vi.waitFor(() =>
    expect(doomed.concat(renamed).filter((id) => device.getMaterialByRemoteId(id))).toHaveLength(2),
  );
  expect(await deleteMaterials(doomed.map((id) => ({ id, type: 'ai' })))).toHaveLength(2);
  await renameLibraryMaterial(renamed, 'ai', 'New name');
  const findRenamed = () => store().allMaterials.find(({ desktopRemoteId }) => desktopRemoteId === renamed);
  await vi.waitFor(() => expect(findRenamed()?.displayName).toBe('New name'));
  finishCopies();
  await vi.waitFor(() => expect(store().allMaterials.every(({ id }) => id.startsWith('mat_'))).toBe(true), 10_000);
  const shown = store().allMaterials.map(({ desktopRemoteId }) => desktopRemoteId);
  expect(doomed.filter((id) => shown.includes(id))).toEqual([]);
  expect(findRenamed()?.displayName).toBe('New name');
});

/** Opens the library with only the newest image in view, so that the rest of the cloud's list isn't loaded yet. */
async function startAtTop() {
  const page = await startHostedPage(service);
  await importImages(page, 1);
  const [newest] = await page.bridge.materials.list();
  if (!newest) throw new Error('The image is missing.');
  const openAtTop = () => open(page).loader.setLastVisible({ ...toLibraryItem(newest), createdAt: Date.now() });
  openAtTop();
  const count = () => store().pagination.all.totalCount;
  const findCopied = () => store().allMaterials.find(({ desktopRemoteId }) => desktopRemoteId);
  await vi.waitFor(() => expect(findCopied()).toBeDefined(), 10_000);
  const before = count();
  expect(before).toBeGreaterThan(store().allMaterials.length);
  const { id = '', desktopRemoteId } = findCopied() ?? {};
  return { page, openAtTop, count, before, doomed: { id, remoteId: desktopRemoteId ?? '' } };
}

test("doesn't count an image that was deleted here while the cloud still has it", async () => {
  const { page, openAtTop, count, before, doomed } = await startAtTop();
  await page.bridge.materials.delete(doomed.id);
  triggerRecentMaterialsUpdate();
  await vi.waitFor(() => expect(count()).toBe(before - 1), 10_000);
  closeLibrary();
  openAtTop();
  await vi.waitFor(() => expect(store().pagination.all.isDataLoaded).toBe(true), 10_000);
  expect(count()).toBe(before - 1);
});

test("doesn't count a deleted image even when more jobs are pending than the host lists", async () => {
  const { page, count, before, doomed } = await startAtTop();
  for (let index = 0; index < 500; index++) {
    const remoteId = `export_${index}`;
    await page.bridge.sync.recordJob({ kind: 'history-delete', remoteId, status: 'failed', payload: {} });
  }
  await page.bridge.materials.delete(doomed.id);
  dispatchMaterialDeleted(doomed.id, 'ai', { remoteId: doomed.remoteId });
  triggerRecentMaterialsUpdate();
  await vi.waitFor(() => expect(count()).toBe(before - 1), 10_000);
});

test('skips no image when another device deletes one between two page loads', async () => {
  const { loader } = open(await startHostedPage(service));
  await vi.waitFor(() => expect(store().pagination.all.isDataLoaded).toBe(true), 10_000);
  const { totalCount } = store().pagination.all;
  const toCloudId = ({ id, desktopRemoteId }: { readonly id: string; readonly desktopRemoteId?: string | null }) =>
    desktopRemoteId ?? id;
  const [doomedId = ''] = store().aiImages.map(toCloudId);
  const response = await universalFetch(`/api/ai/generate?id=${doomedId}`, { method: 'DELETE' });
  expect(response.ok).toBe(true);
  await vi.waitFor(() => {
    loader.setLastVisible(store().allMaterials.at(-1));
    // The deleted image may still be listed, if it was copied to this device in time.
    const others = store().allMaterials.filter((item) => toCloudId(item) !== doomedId);
    expect(others).toHaveLength(totalCount - 1);
  }, 10_000);
});

test("shows all images of this device while the service hasn't responded yet", async () => {
  const page = await startHostedPage(service, EMPTY_ACCOUNT);
  await importImages(page, 70);
  service.delay({ path: '/api/materials/first-page', ms: 3000 });
  open(page);
  await vi.waitFor(() => expect(store().allMaterials).toHaveLength(70), 2000);
  expect(store()).toMatchObject({ initialLoading: false, loadError: false });
  expect(store().pagination.all.isDataLoaded).toBe(false);
});

test('shows an error instead of an empty library when the service fails', async () => {
  const page = await startHostedPage(service, EMPTY_ACCOUNT);
  service.answerNext({ path: '/api/materials/first-page', status: 500 });
  const { loader } = open(page);
  await vi.waitFor(() => expect(store().loadError).toBe(true), 10_000);
  await loader.loadFirstPage();
  expect(store().loadError).toBe(false);
});

test('shows the results of the latest search only', async () => {
  const page = await startHostedPage(service);
  open(page);
  await vi.waitFor(() => expect(store().pagination.all.isDataLoaded).toBe(true), 10_000);
  const [first] = store().allMaterials;
  const word = (first && 'prompt' in first && first.prompt?.split(' ')[0]) || '';
  store().setSearchQuery('nothing has this name');
  store().setDebouncedSearchQuery('nothing has this name');
  store().setSearchQuery(word);
  store().setDebouncedSearchQuery(word);
  expect(store().isSearching).toBe(true);
  await vi.waitFor(() => expect(store().isSearching).toBe(false));
  expect(store().cloudSearch.found.size).toBeGreaterThan(0);
  store().setDebouncedSearchQuery('');
  expect(store().cloudSearch.found.size).toBe(0);
});

test('shows no images of one account to the next user', async () => {
  const page = await startHostedPage(service);
  await importImages(page, 3, 'private');
  open(page);
  await vi.waitFor(() => expect(store().pagination.all.isDataLoaded).toBe(true), 10_000);
  const former = new Set(store().allMaterials.map(({ desktopRemoteId, id }) => desktopRemoteId ?? id));
  expect(former.size).toBeGreaterThan(10);
  useSessionStore.getState().setSession(null);
  expect(store().allMaterials).toEqual([]);

  await signIn(page.host, service, EMPTY_ACCOUNT);
  open(page);
  await vi.waitFor(() => expect(store().allMaterials.length).toBeGreaterThan(0));
  await vi.waitFor(() => expect(store().allMaterials.every(({ id }) => id.startsWith('mat_'))).toBe(true));
  await new Promise((resolve) => setTimeout(resolve, 500));
  const stored = page.host.store?.listMaterials().map(({ id, remoteId }) => remoteId ?? id) ?? [];
  const shown = store().allMaterials.map(({ desktopRemoteId, id }) => desktopRemoteId ?? id);
  expect(shown.toSorted()).toEqual(stored.toSorted());
  expect(stored.filter((id) => former.has(id))).toEqual([]);
});
