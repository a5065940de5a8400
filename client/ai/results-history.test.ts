import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import { getGenerationPrice } from '@/lib/ai/prices';
import { TestClient } from '@/service/testing/client';
import { LONG_TIMEOUT, openTestService } from '@/service/testing/test-service';
import { useGeneratorStore } from '@/stores/generator';
import { useSessionStore } from '@/stores/session';
import { deleteMaterial } from '../materials/delete-material';
import { desktopCloudSyncManager } from '../sync/cloud-sync-manager';
import { openHostedPage } from '../testing/hosted-page';
import { GenerationFollower } from './generation-follower';
import { hasId, isImageCard } from './result-cards';
import { ResultsHistory } from './results-history';

const RESULTS = '/api/ai/results';
const jobs = { registerPrediction: vi.fn(), unregisterPrediction: vi.fn() };
const service = await openTestService();
let host: DesktopHost;
/** Another device of the same user. */
let other: TestClient;

beforeEach(async () => {
  useGeneratorStore.setState(useGeneratorStore.getInitialState());
  host = await openHostedPage(service);
  other = new TestClient(service.origin);
  await other.signIn();
});
afterEach(async () => {
  await copied();
  await endTestHosts();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const state = () => useGeneratorStore.getState();
const ids = () => state().results.map(({ id }) => id);
const images = () => state().results.filter(isImageCard);
const copied = () => expect.poll(() => images().every((card) => card.desktopMaterialId), LONG_TIMEOUT).toBe(true);

/** Creates the history of a newly opened panel. */
function openHistory() {
  const history: ResultsHistory = new ResultsHistory(
    new GenerationFollower({ jobs, reloadResults: (options) => history.reload(options) }),
  );
  return history;
}

async function readToEnd(history: ResultsHistory, between: () => Promise<unknown> = async () => {}) {
  while (state().hasMoreHistory) {
    await history.loadMoreHistory();
    await between();
  }
}

async function listCloud(): Promise<string[]> {
  const { body } = await other.get(`${RESULTS}?limit=100&includeJobs=false`);
  return (body.results as { id: string }[]).map(({ id }) => id);
}

const draw = async (numImages = 1) => {
  await other.post('/api/ai/queue', { prompt: 'A fox', numImages });
  await expect.poll(async () => (await other.get('/api/ai/predictions')).body.predictions, LONG_TIMEOUT).toEqual([]);
};

test('a long history is read to its end while images are added and deleted', async () => {
  const history = openHistory();
  expect(await history.reload({})).toBe(true);
  expect(state()).toMatchObject({ historyOffset: 24, hasMoreHistory: true, isLoadingMore: false });
  const cloud = await listCloud();
  expect(ids()).toEqual(cloud.slice(0, 24));
  expect(cloud.length).toBeGreaterThan(55);

  // Another device deletes two of the displayed images.
  for (const id of cloud.slice(3, 5)) await other.request('DELETE', `/api/ai/generate?id=${id}`);
  await readToEnd(history);
  expect(new Set(ids())).toEqual(new Set(cloud));
  expect(ids()).toHaveLength(cloud.length);

  await draw(2);
  await history.reload({});
  const now = await listCloud();
  expect(ids().slice(0, 24)).toEqual(now.slice(0, 24));
  await readToEnd(history);
  expect(ids()).toHaveLength(now.length);
  expect(new Set(ids())).toEqual(new Set(now));
  await copied();
  expect(host.store?.listMaterials().every(({ generationMeta }) => generationMeta)).toBe(true);
});

test('without the service, local images are shown, and running jobs are kept', async () => {
  await openHistory().reload({});
  await copied();
  const urls = images().map(({ id }) => id);
  state().resetAll(); // as after a restart
  state().addPrediction({ predictionId: 'p', jobId: 'j', skeletonId: 's', startTime: 1 });
  service.answerNext({ path: RESULTS, status: 500, times: 2 });
  const history = openHistory();
  expect(await history.reload({})).toBe(false);
  expect(ids().toSorted()).toEqual(urls.toSorted());
  expect(images().every(({ url }) => url.startsWith('glimbra-local://'))).toBe(true);
  expect(state().activePredictions).toHaveLength(1);
  expect(await history.reload({})).toBe(false);
  expect(ids()).toHaveLength(24);
});

test('without the service, the next page skips no image after a deletion', async () => {
  const bridge = getDesktopBridge();
  for (let index = 0; index < 30; index++) {
    const data = Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg"><title>${index}</title></svg>`);
    await bridge?.materials.importBytes({ data, fileName: `${index}.svg`, kind: 'ai' });
  }
  service.answerNext({ path: RESULTS, status: 500 });
  const history = openHistory();
  expect(await history.reload({})).toBe(false);
  const [newest = ''] = ids();
  await bridge?.materials.delete(newest);
  history.removeDeleted(newest);
  expect(ids()).toHaveLength(23);
  await history.loadMoreHistory();
  expect(ids()).toHaveLength(29);
});

test('an outdated list undoes no newer change', async () => {
  service.holdJobs({ hold: true });
  await other.post('/api/ai/queue', { prompt: 'A fox', numImages: 2 });
  const history = openHistory();
  await history.reload({});
  const [first, second] = state().activePredictions.map(({ predictionId }) => predictionId);
  expect(ids().slice(0, 2)).toEqual([`restored-${first}`, `restored-${second}`]);

  service.delay({ path: RESULTS, ms: 200 });
  const reload = history.reload({});
  await expect.poll(() => service.requests({ path: RESULTS }).length, LONG_TIMEOUT).toBeGreaterThan(1);
  // Meanwhile one prediction fails, and another job is queued.
  state().removePrediction(first ?? '');
  state().updateResult(`restored-${first}`, { isPlaceholder: false, isFailed: true, jobId: 'j' });
  state().prependResults([{ id: 'skeleton-1', url: '', isPlaceholder: true }]);
  state().addPrediction({ predictionId: 'new', jobId: 'k', skeletonId: 'skeleton-1', startTime: Date.now() });
  await reload;
  expect(ids().slice(0, 3)).toEqual(['skeleton-1', `restored-${first}`, `restored-${second}`]);
  expect(
    state()
      .activePredictions.map(({ predictionId }) => predictionId)
      .toSorted(),
  ).toEqual(['new', second]);
  expect(ids()).toHaveLength(27);
});

test('a blocked image is shown until the user dismisses it, a failed one while the service lists it', async () => {
  state().prependResults([
    { id: 'blocked', url: '', isCensored: true, jobId: 'j' },
    { id: 'failed', url: '', isFailed: true, jobId: 'k' },
  ]);
  await openHistory().reload({});
  expect(state().results.filter((card) => !isImageCard(card))).toMatchObject([{ id: 'blocked' }]);
});

test('a list that arrives before the response to the order creates no duplicate cards', async () => {
  service.holdJobs({ hold: true });
  const bridge = getDesktopBridge();
  const [model] = getBuiltInAiModelCatalog().generation;
  if (!bridge || !model) throw new Error('There is no host or no model.');
  const history = openHistory();
  const request: typeof bridge.api.request = async (sent) => {
    const response = await bridge.api.request(sent);
    if (sent.url === '/api/ai/queue') await history.reload({});
    return response;
  };
  vi.stubGlobal('glimbra', { ...bridge, api: { ...bridge.api, request } });
  const inputs = { description: 'A fox', style: 'flat', usage: null, subUsage: null, numImages: 2, references: [] };
  const follower = new GenerationFollower({ jobs, reloadResults: async () => true });
  const texts = { concurrentJobLimitMessage: '', network: '', serverError: '' };
  await follower.queueGeneration(
    { ...inputs, model, realtimeSearching: false, price: getGenerationPrice(model, 2, 0) },
    texts,
  );
  expect(state().error).toBeNull();
  expect(state().activePredictions).toHaveLength(2);
  expect(state().results.filter(({ isPlaceholder }) => isPlaceholder)).toHaveLength(2);
});

test('an image deleted here stays hidden while the cloud still lists it', async () => {
  const history = openHistory();
  await history.reload({});
  await copied();
  const [card] = images();
  const id = card?.id ?? '';
  vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();
  expect(await deleteMaterial(id, 'ai')).toBe(true);
  history.removeDeleted(id);
  await openHistory().reload({});
  expect(await listCloud()).toContain(id);
  expect(state().results.some((result) => hasId(result, id))).toBe(false);
});

test('a response for the previous user is ignored', async () => {
  service.delay({ path: RESULTS, ms: 50 });
  const reload = openHistory().reload({});
  useSessionStore.getState().clearSession();
  expect(await reload.catch(() => false)).toBe(false);
  expect(state().results).toEqual([]);
});
