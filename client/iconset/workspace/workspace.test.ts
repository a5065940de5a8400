// Tests the state of the workspace, and changes to it, with a real host and the stand-in service.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { TestClient } from '@/service/testing/client';
import { LONG_TIMEOUT, openTestService } from '@/service/testing/test-service';
import { useCreditsStore } from '@/stores/credits';
import { deleteMaterial } from '../../materials/delete-material';
import { onMaterialsDeleted } from '../../materials/material-events';
import { openHostedPage, stubLocalStorage } from '../../testing/hosted-page';
import { createIconSetGenerationHandler, registerIconSetGenerationHandler } from '../generation-handlers';
import { IconSetGenerationRunner, type IconSetRunnerState } from '../generation-runner';
import { getIconSetCollectionId, getSheetOffset, type IconSetSheet, isBaseSheet } from '../sheets';
import { deleteIconSet, renameIconSet, saveIconSetItemEdit } from './change-set';
import { dropDeletedSheets, loadIconSetLibrary } from './load-library';
import { getShownSetKey, openRequestedSet, showSelectedSet } from './open-set';
import { followQueuedSheet, followResumedSet, handleIconSetQueueReply } from './queue-replies';
import { regenerateIconSetItem } from './regenerate-item';
import {
  closeIconSetTab,
  createWorkspaceSession,
  getSetName,
  openWorkspaceSession,
  selectIconSet,
  type WorkspaceSession,
} from './session';

const TEXTS = { failed: 'Unable to load this set', priceChanged: 'Price updated.' };

const service = await openTestService();
let host: DesktopHost;
let session: WorkspaceSession;
let close: () => void;

beforeEach(async () => {
  stubLocalStorage();
  host = await openHostedPage(service);
  session = createWorkspaceSession(host.store?.getStatus(null).auth.user?.id ?? null);
  close = openWorkspaceSession(session);
  await loadIconSetLibrary(session, { reset: true });
});
afterEach(async () => {
  close();
  await endTestHosts();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const state = () => session.store.getState();
const setNames = () => [...new Set(state().sheets.map(getSetName))];
const findSet = (name: string): IconSetSheet => {
  const sheet = state().sheets.find((sheet) => getSetName(sheet) === name);
  if (!sheet) throw new Error(`No set is called ${name}: ${setNames()}`);
  return sheet;
};
async function openSet(name: string) {
  selectIconSet(session, findSet(name));
  await showSelectedSet(session, session.lifetime.signal);
  const { openSet: open } = state();
  if (!open) throw new Error(state().message ?? 'The set did not open');
  return open;
}
/** The order for a new image of a set's first icon. */
async function describeRegeneration() {
  const { sheets: seen } = await openSet('Essentials');
  const [sheet] = seen;
  if (!sheet) throw new Error('The set has no sheet');
  return { sheet, index: 0, model: 'gpt-image-2.6-flare-medium', price: 225, seen, texts: TEXTS };
}
/** Signs in to the same account on another device. */
async function enterElsewhere(): Promise<TestClient> {
  const client = new TestClient(service.origin);
  await client.signIn('pro@glimbra.example');
  return client;
}

test('changes and deletions by another device appear after the next check', async () => {
  const weather = findSet('Weather');
  const essentials = findSet('Essentials');
  await openSet('Weather');
  const elsewhere = await enterElsewhere();
  const rename = { materialId: essentials.id, materialType: 'ai', displayName: 'Basics' };
  await elsewhere.post('/api/materials/rename', rename);
  for (const sheet of state().sheets.filter(
    (candidate) => getIconSetCollectionId(candidate) === getIconSetCollectionId(weather),
  )) {
    await elsewhere.request('DELETE', `/api/ai/generate?id=${sheet.id}`);
  }
  await loadIconSetLibrary(session);
  expect(setNames()).toContain('Basics');
  expect(setNames()).not.toContain('Weather');
  expect([state().selected, state().tabs]).toEqual([null, []]);
  const local = await window.glimbra?.materials.list({ onlyIconSets: true });
  expect(local?.map(({ remoteId }) => remoteId)).not.toContain(weather.id);
});

test('an open set is exported under the name that another device gives it', async () => {
  const { id: materialId } = (await openSet('Essentials')).sheets[0] ?? {};
  const formerKey = getShownSetKey(state());
  const elsewhere = await enterElsewhere();
  await elsewhere.post('/api/materials/rename', { materialId, materialType: 'ai', displayName: 'Basics' });
  await loadIconSetLibrary(session);
  expect(getShownSetKey(state())).not.toBe(formerKey);
  await showSelectedSet(session, session.lifetime.signal);
  expect(state().openSet?.spec.name).toBe('Basics');
});

test('an open set loses the sheets that are deleted among the materials, and its tab with the last one', async () => {
  onMaterialsDeleted((ids) => dropDeletedSheets(session, ids), session.lifetime.signal);
  const { id: shownId } = findSet('Essentials');
  const others = (await openSet('Essentials')).sheets.filter(({ id }) => id !== shownId);
  expect(others).not.toEqual([]);
  for (const { id } of others) await deleteMaterial(id, 'ai');
  await showSelectedSet(session, session.lifetime.signal);
  expect(state().openSet?.sheets.map(({ id }) => id)).toEqual([shownId]);
  await deleteMaterial(shownId, 'ai');
  expect([state().selected, state().openSet, state().tabs]).toEqual([null, null, []]);
});

test("a local set can be opened and renamed while the service doesn't respond", async () => {
  service.delay({ path: '/api/ai/results', ms: 60_000, times: 9 });
  selectIconSet(session, findSet('Essentials'));
  void showSelectedSet(session, session.lifetime.signal);
  await expect.poll(() => state().openSet?.spec.name, LONG_TIMEOUT).toBe('Essentials');
  await renameIconSet(session, 'My first set', findSet('Essentials'), TEXTS);
  expect([state().openSet?.spec.name, state().tabs.map(getSetName)]).toEqual(['My-first-set', ['My-first-set']]);
  expect(setNames()).toContain('My-first-set');
});

test("a set that couldn't be loaded is loaded by the next click", async () => {
  const { materials } = window.glimbra ?? {};
  vi.stubGlobal('glimbra', { ...window.glimbra, materials: { ...materials, list: async () => [] } });
  service.answerNext({ path: '/api/ai/results', status: 503 });
  await expect(openSet('Weather')).rejects.toThrow('HTTP 503');
  expect(state().selected).toBeNull();
  expect((await openSet('Weather')).sheets).not.toEqual([]);
  expect(state().message).toBeNull();

  session.sets.clear(); // as if the set had changed
  service.answerNext({ path: '/api/ai/results', status: 503 });
  await showSelectedSet(session, session.lifetime.signal);
  expect(state().message).toBe('HTTP 503');
  const failedKey = getShownSetKey(state());
  selectIconSet(session, state().selected);
  expect(getShownSetKey(state())).not.toBe(failedKey);
});

test('a response requested before a change is dropped', async () => {
  service.delay({ path: '/api/ai/results', ms: 300 });
  const load = loadIconSetLibrary(session);
  await renameIconSet(session, 'New', findSet('Essentials'), TEXTS);
  await load;
  expect(setNames()).toContain('New');
  expect(state().isLoading).toBe(false);
});

test('an icon is renamed wherever its set is cached, and an invalid name is refused', async () => {
  const { id } = await openSet('Essentials');
  const sheet = state().selected;
  const crop = { sourceId: sheet?.id, sourceIndex: 1 } as Parameters<typeof saveIconSetItemEdit>[1];
  await expect(saveIconSetItemEdit(session, crop, { name: 'a\tb' }, TEXTS)).rejects.toThrow('Invalid icon name');
  await saveIconSetItemEdit(session, crop, { name: 'Lens' }, TEXTS);
  const { openSet: open, selected, tabs, sheets } = state();
  for (const list of [open?.sheets, session.sets.get(id)?.sheets, [selected], tabs, sheets]) {
    const edited = list?.find((candidate) => candidate?.id === sheet?.id);
    expect(edited?.generationMeta.iconSet.edits).toEqual({ 1: { name: 'Lens' } });
  }
  const lost = { ...crop, sourceId: 'gone' };
  await expect(saveIconSetItemEdit(session, lost, { deleted: true }, TEXTS)).rejects.toThrow(TEXTS.failed);
});

test('a retry after a lost response draws only one new icon, which the displayed set includes', async () => {
  const order = await describeRegeneration();
  // The order is sent twice automatically, and again at the user's next click.
  service.answerNext({ path: '/api/ai/queue', method: 'POST', status: 0, afterEffect: true, times: 2 });
  await expect(regenerateIconSetItem(session, order)).rejects.toThrow();
  await regenerateIconSetItem(session, order);
  const sent = service
    .requests({ path: '/api/ai/queue' })
    .map(({ body }) => body as { requestId: string; iconSet: object });
  expect(new Set(sent.map(({ requestId }) => requestId)).size).toBe(1);
  expect(sent.at(-1)?.iconSet).toMatchObject({
    styleReferenceId: order.sheet.id,
    replacement: { sourceId: order.sheet.id, index: 0 },
  });
  expect(state().replacementJobs).toHaveLength(1);

  await expect
    .poll(async () => {
      await loadIconSetLibrary(session);
      return state().replacementJobs;
    }, LONG_TIMEOUT)
    .toEqual([]);
  expect(state().selected && isBaseSheet(state().selected as IconSetSheet)).toBe(true);
  await showSelectedSet(session, session.lifetime.signal);
  expect(state().openSet?.sheets.filter((sheet) => !isBaseSheet(sheet))).toHaveLength(1);

  service.answerNext({ path: '/api/ai/queue', method: 'POST', status: 409, body: { error: 'No' } });
  await expect(regenerateIconSetItem(session, order)).rejects.toThrow('No');
  await regenerateIconSetItem(session, order);
  const keys = service.requests({ path: '/api/ai/queue' }).map(({ body }) => (body as { requestId: string }).requestId);
  expect(new Set(keys.slice(-3)).size).toBe(3);
});

test.each([
  ['a retry after a lost response gets the same new icon, even if it has already arrived', false],
  ['a new request gets another icon once the user has seen the one whose response was lost', true],
])('%s', async (_, isNewRequest) => {
  const order = await describeRegeneration();
  service.answerNext({ path: '/api/ai/queue', method: 'POST', status: 0, afterEffect: true, times: 2 });
  await expect(regenerateIconSetItem(session, order)).rejects.toThrow();
  const listReplacements = async () => {
    await loadIconSetLibrary(session);
    await showSelectedSet(session, session.lifetime.signal);
    return state().openSet?.sheets.filter((sheet) => !isBaseSheet(sheet));
  };
  await expect.poll(listReplacements, LONG_TIMEOUT).toHaveLength(1);
  const { sheets = [] } = state().openSet ?? {};
  await regenerateIconSetItem(session, isNewRequest ? { ...order, seen: sheets } : order);
  const isEarlierJob = sheets.some(({ jobId }) => jobId === state().replacementJobs.at(-1)?.jobId);
  expect(isEarlierJob).toBe(!isNewRequest);
});

test('the reason for refusing a new icon is shown until the next attempt', async () => {
  const order = await describeRegeneration();
  service.answerNext({ path: '/api/ai/queue', method: 'POST', status: 400, body: { message: 'Too plain' } });
  await expect(regenerateIconSetItem(session, order)).rejects.toThrow('Too plain');
  expect(state().message).toBe('Too plain');
  await regenerateIconSetItem(session, order);
  expect(state().message).toBeNull();
});

test('an unreadable sheet is regenerated as a whole, and keeps the names of its icons', async () => {
  await openSet('Essentials');
  const [sheet] = state().openSet?.sheets ?? [];
  if (!sheet) throw new Error('The set has no sheet');
  const crop = { sourceId: sheet.id, sourceIndex: 1 } as Parameters<typeof saveIconSetItemEdit>[1];
  await saveIconSetItemEdit(session, crop, { name: 'Lens' }, TEXTS);
  const [edited] = state().openSet?.sheets ?? [];
  const order = {
    sheet: edited ?? sheet,
    index: 0,
    model: 'gpt-image-2.6-flare-medium',
    price: 225,
    seen: [],
    texts: TEXTS,
  };
  await regenerateIconSetItem(session, { ...order, isWholeSheet: true });
  const { icons } = sheet.generationMeta.iconSet;
  expect(state().replacementJobs).toHaveLength(icons.length);
  const load = async () => {
    await loadIconSetLibrary(session);
    await showSelectedSet(session, session.lifetime.signal);
    return state()
      .openSet?.sheets.filter((sheet) => getSheetOffset(sheet) === 0)
      .map(({ id }) => id);
  };
  await expect.poll(load, LONG_TIMEOUT).not.toEqual([sheet.id]);
  const [fresh, second] = state().openSet?.sheets ?? [];
  expect(fresh?.generationMeta.iconSet).toMatchObject({ icons, edits: { 1: { name: 'Lens' } } });
  expect([state().replacementJobs, second && getSheetOffset(second)]).toEqual([[], 16]);
});

test.each([
  ['refuses to regenerate an icon that the pending version would not include', 'append', 1],
  ['regenerates an icon while a new version that redraws all icons is pending', 'all', 2],
] as const)('%s', async (_, kind, orders) => {
  const order = await describeRegeneration();
  const { sheet, model } = order;
  service.holdJobs({ hold: true });
  await new IconSetGenerationRunner(session.userId ?? '').run({
    spec: {
      ...sheet.generationMeta.iconSet,
      icons: ['Map'],
      revision: { setId: getIconSetCollectionId(sheet), sourceId: sheet.id, kind, number: 2 },
    },
    description: 'Thin lines',
    model,
    cost: order.price,
    onReply: () => {},
    onCompleted: () => {},
  });
  const [outcome] = await Promise.allSettled([regenerateIconSetItem(session, order)]);
  expect(outcome?.status).toBe(orders === 1 ? 'rejected' : 'fulfilled');
  expect(service.requests({ path: '/api/ai/queue' })).toHaveLength(orders);
});

test('a new price applies to the model that was ordered', () => {
  const body = { code: 'price_changed', requiredCredits: 150 };
  const response = Response.json(body, { status: 409 });
  handleIconSetQueueReply(session, { response, body, model: 'recraft-v4.1-svg', texts: TEXTS });
  const changed = state().models.filter(({ costMultiplier }) => costMultiplier === 1.5);
  expect(changed.map(({ id }) => id)).toEqual(['recraft-v4.1-svg']);
  expect(state().message).toBe(TEXTS.priceChanged);
});

/** Orders a set of three sheets, and notifies the workspace of each. */
function makeLongSet() {
  const runner = new IconSetGenerationRunner(session.userId ?? '', { pollDelayMs: 10 });
  const unregister = registerIconSetGenerationHandler(runner.userId, createIconSetGenerationHandler(runner));
  let last = runner.getState().lastQueued;
  runner.subscribe(() => {
    const { lastQueued } = runner.getState();
    if (lastQueued && lastQueued !== last) followQueuedSheet(session, lastQueued);
    last = lastQueued;
  });
  service.holdJobs({ hold: true });
  const icons = Array.from({ length: 40 }, (_, index) => `Icon ${index}`);
  void runner.run({
    id: 'set_1',
    spec: { version: 1, name: 'Field Kit', icons, appearance: 'monochrome', style: 'outline' },
    description: 'Thin lines',
    model: 'gpt-image-2.6-flare-medium',
    cost: 225,
    onReply: () => {},
    onCompleted: () => {},
  });
  const isQueued = () => expect.poll(() => runner.getState().plan?.jobId, LONG_TIMEOUT).toBeTruthy();
  return { runner, unregister, isQueued };
}

const getShownName = () => [state().selected].flatMap((sheet) => (sheet ? getSetName(sheet) : []))[0];

test("a new set opens with its first sheet, and later sheets don't bring the user back to it", async () => {
  const { runner, unregister, isQueued } = makeLongSet();
  await isQueued();
  service.endJob({ status: 'completed' });
  await expect.poll(async () => loadIconSetLibrary(session).then(getShownName), LONG_TIMEOUT).toBe('Field Kit');
  selectIconSet(session, findSet('Essentials'));
  await expect.poll(() => runner.getState().plan?.offset, LONG_TIMEOUT).toBe(16);
  await isQueued();
  service.endJob({ status: 'completed' });
  await expect.poll(() => runner.getState().plan, LONG_TIMEOUT).toBeNull();
  await loadIconSetLibrary(session);
  expect(getShownName()).toBe('Essentials');

  await deleteIconSet(session, findSet('Field Kit'));
  expect(setNames()).not.toContain('Field Kit');
  unregister();
});

test('the credits refunded for a later sheet are added to the balance at once', async () => {
  const { runner, unregister, isQueued } = makeLongSet();
  await isQueued();
  service.endJob({ status: 'completed' });
  await expect.poll(() => runner.getState().plan?.offset, LONG_TIMEOUT).toBe(16);
  await isQueued();
  await expect.poll(async () => loadIconSetLibrary(session).then(getShownName), LONG_TIMEOUT).toBe('Field Kit');
  const readBalance = () => useCreditsStore.getState().balance ?? 0;
  await useCreditsStore.getState().fetchBalance(session.userId);
  const paid = readBalance();
  await service.endJob({ status: 'failed' });
  await expect.poll(async () => loadIconSetLibrary(session).then(readBalance), LONG_TIMEOUT).toBe(paid + 225);
  unregister();
});

test('a user who switches sets before the first sheet is finished stays there, even if the list is late', async () => {
  const { runner, unregister, isQueued } = makeLongSet();
  await isQueued();
  selectIconSet(session, findSet('Essentials'));
  session.isLibraryLoading = true; // other loads are ignored in the meantime
  service.endJob({ status: 'completed' });
  await expect.poll(() => runner.getState().plan?.offset, LONG_TIMEOUT).toBe(16);
  await isQueued();
  session.isLibraryLoading = false;
  service.endJob({ status: 'completed' });
  await expect.poll(() => runner.getState().plan, LONG_TIMEOUT).toBeNull();
  await expect.poll(async () => loadIconSetLibrary(session).then(setNames), LONG_TIMEOUT).toContain('Field Kit');
  expect(getShownName()).toBe('Essentials');
  unregister();
});

async function orderTent(spec: Pick<IconSetSpec, 'name' | 'revision' | 'batch'>) {
  const runner = new IconSetGenerationRunner(session.userId ?? '', { pollDelayMs: 10 });
  await runner.run({
    id: 'set_1',
    spec: { version: 1, icons: ['Tent'], appearance: 'monochrome', style: 'outline', ...spec },
    description: 'Thin lines',
    model: 'gpt-image-2.6-flare-medium',
    cost: 225,
    onReply: () => {},
    onCompleted: () => {},
  });
  const { lastQueued } = runner.getState();
  if (!lastQueued) throw new Error('Nothing was ordered');
  return lastQueued;
}

test('a new set opens even if the library lists its first sheet before the order is confirmed', async () => {
  const queued = await orderTent({ name: 'Field Kit' });
  await expect.poll(async () => loadIconSetLibrary(session).then(setNames), LONG_TIMEOUT).toContain('Field Kit');
  followQueuedSheet(session, queued);
  await expect.poll(getShownName, LONG_TIMEOUT).toBe('Field Kit');
});

test("a set ordered while a dialog is open isn't shown, because that would close the dialog", async () => {
  await openSet('Essentials');
  const queued = await orderTent({ name: 'Field Kit' });
  vi.spyOn(document, 'querySelector').mockReturnValue({} as Element);
  followQueuedSheet(session, queued);
  await expect.poll(async () => loadIconSetLibrary(session).then(setNames), LONG_TIMEOUT).toContain('Field Kit');
  expect(session.awaited).toBeNull();
  expect(state().selected).toBe(findSet('Essentials'));
});

test('a sheet ordered by a tool counts as running at once, even if an older list arrives later', async () => {
  service.holdJobs({ hold: true });
  service.delay({ path: '/api/ai/results', ms: 300 });
  service.answerNext({ path: '/api/ai/results', status: 200, body: { results: [], activeJobs: [] } });
  const load = loadIconSetLibrary(session);
  const queued = await orderTent({ name: 'Field Kit' });
  followQueuedSheet(session, queued);
  expect(state().activeJobs).toEqual([{ jobId: queued.jobId }]);
  await load;
  expect(state().activeJobs).toMatchObject([{ jobId: queued.jobId }]);
});

test("while icons are added to a set, its new version is shown, so that it gets the user's changes", async () => {
  const { sheets, id } = await openSet('Essentials');
  const [sheet] = sheets;
  if (!sheet) throw new Error('The set has no sheet');
  service.holdJobs({ hold: true });
  const queued = await orderTent({
    name: 'Essentials',
    revision: { setId: id, sourceId: sheet.id, kind: 'append', number: 2 },
    batch: { id: 'pending', offset: 20, total: 21 },
  });
  const dialog = vi.spyOn(document, 'querySelector').mockReturnValue({} as Element);
  followQueuedSheet(session, queued);
  dialog.mockReturnValue(null);
  const getShownSet = () => [state().selected].flatMap((shown) => (shown ? getIconSetCollectionId(shown) : []))[0];
  await expect.poll(async () => loadIconSetLibrary(session).then(getShownSet), LONG_TIMEOUT).toBe('set_1');

  closeIconSetTab(session, 'set_1');
  await loadIconSetLibrary(session);
  expect(getShownSet()).toBe(id);
});

test('a set deleted on another device costs nothing more', async () => {
  const userId = session.userId ?? '';
  const runner = new IconSetGenerationRunner(userId, { pollDelayMs: 10 });
  const unregister = registerIconSetGenerationHandler(userId, createIconSetGenerationHandler(runner));
  const icons = Array.from({ length: 40 }, (_, index) => `Icon ${index}`);
  service.holdJobs({ hold: true });
  const run = runner.run({
    spec: { version: 1, name: 'Field Kit', icons, appearance: 'monochrome', style: 'outline' },
    description: 'Thin lines',
    model: 'gpt-image-2.6-flare-medium',
    cost: 225,
    onReply: () => {},
    onCompleted: () => {},
  });
  await expect.poll(() => runner.getState().plan?.jobId, LONG_TIMEOUT).toBeTruthy();
  service.endJob({ status: 'completed' });
  await expect.poll(async () => loadIconSetLibrary(session).then(setNames), LONG_TIMEOUT).toContain('Field Kit');
  await expect.poll(() => runner.getState().plan?.offset, LONG_TIMEOUT).toBe(16);
  const elsewhere = await enterElsewhere();
  await elsewhere.request('DELETE', `/api/ai/generate?id=${findSet('Field Kit').id}`);
  await loadIconSetLibrary(session);
  expect(runner.getState()).toMatchObject({ plan: null, running: false });
  await run;
  unregister();
});

test('a set resumed after a restart opens with the sheet that was ordered before it', async () => {
  const { userId } = session;
  const order = {
    id: 'set_2',
    spec: { version: 1, name: 'Field Kit', icons: ['Tent', 'Rope'], appearance: 'monochrome', style: 'outline' },
    description: 'Thin lines',
    model: 'gpt-image-2.6-flare-medium',
    cost: 225,
    onReply: () => {},
    onCompleted: () => {},
  } as const;
  service.holdJobs({ hold: true });
  let plan: IconSetRunnerState['plan'] = null;
  const runner = new IconSetGenerationRunner(userId ?? '');
  runner.subscribe(() => {
    plan = runner.getState().plan ?? plan;
  });
  await runner.run(order);
  if (!plan) throw new Error('Nothing was ordered');

  // After the restart, the workspace has only the stored plan.
  followResumedSet(session, plan);
  service.endJob({ status: 'completed' });
  const getShownName = () => state().selected?.generationMeta.iconSet.name;
  await expect.poll(async () => loadIconSetLibrary(session).then(getShownName), LONG_TIMEOUT).toBe('Field Kit');
  selectIconSet(session, findSet('Essentials'));
  followResumedSet(session, plan);
  expect(getShownName()).toBe('Field Kit');
});

test('a failed deletion is reported, and can be repeated', async () => {
  service.answerNext({ path: '/api/ai/results', status: 503 });
  await deleteIconSet(session, findSet('Weather'));
  expect([state().message, setNames().includes('Weather')]).toEqual(['HTTP 503', true]);
  await deleteIconSet(session, findSet('Weather'));
  expect([state().message, setNames().includes('Weather')]).toEqual([null, false]);
});

test('closing the displayed tab shows the last one, and an unknown set is reported', async () => {
  const [weather, essentials] = [findSet('Weather'), findSet('Essentials')];
  selectIconSet(session, weather);
  selectIconSet(session, essentials);
  closeIconSetTab(session, getIconSetCollectionId(essentials));
  expect(state().selected).toBe(weather);
  closeIconSetTab(session, getIconSetCollectionId(weather));
  expect([state().selected, state().tabs]).toEqual([null, []]);
  await openRequestedSet(session, 'nobody', session.lifetime.signal);
  expect(state().message).toBe('Error: Iconset not found');
});
