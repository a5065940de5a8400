import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { AI_GENERATION_MODELS } from '@/lib/ai/generation-models';
import { type Service, startService } from '@/service';
import { useCreditsStore } from '@/stores/credits';
import { useGeneratorStore } from '@/stores/generator';
import { openHostedPage } from '../testing/hosted-page';
import { GenerationFollower } from './generation-follower';
import type { GenerationInputs } from './generation-request';
import { AIJobConnection } from './job-connection';
import { createJobLink } from './job-links';
import { PredictionPoller } from './prediction-poller';

const TEXTS = { concurrentJobLimitMessage: 'At most {max} tasks.' };
let service: Service;
let host: DesktopHost;
let jobs: AIJobConnection;
let follower: GenerationFollower;
const reloadResults = vi.fn(async () => {});

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());
beforeEach(async () => {
  service.reset();
  host = await openHostedPage(service);
  jobs = new AIJobConnection(createJobLink());
  jobs.start();
  follower = new GenerationFollower({ jobs, reloadResults });
  useGeneratorStore.getState().resetAll();
});
afterEach(async () => {
  jobs.stop();
  await endTestHosts();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  reloadResults.mockClear();
});

const [model] = AI_GENERATION_MODELS.values();
if (!model) throw new Error('There is no model.');
const inputs: GenerationInputs = {
  description: ' A fox ',
  style: 'flat',
  usage: 'app',
  subUsage: null,
  model,
  numImages: 2,
  references: [],
  referenceImageMegapixels: 0,
  realtimeSearching: false,
};
const generate = (change: Partial<GenerationInputs> = {}) => follower.queueGeneration({ ...inputs, ...change }, TEXTS);
const state = () => useGeneratorStore.getState();
const cards = () =>
  state().results.map(({ url, isPlaceholder, isFailed, isCensored }) =>
    isPlaceholder ? 'waits' : isCensored ? 'blocked' : isFailed ? 'failed' : url && 'image',
  );

test('a click becomes images, with copies on this device', async () => {
  const twice = [generate(), generate()];
  expect(cards()).toEqual(['waits', 'waits']);
  await Promise.all(twice);
  expect(state()).toMatchObject({ error: null, isGenerating: false, isOnCooldown: true });
  expect(service.requests({ path: '/api/ai/queue' })).toHaveLength(1);
  await expect.poll(cards).toEqual(['image', 'image']);
  expect(useCreditsStore.getState().balance).toBeLessThan(50_000);
  await expect.poll(() => state().results.every(({ desktopMaterialId }) => desktopMaterialId)).toBe(true);
  const meta = { userDescription: ' A fox ', usage: 'app', subUsage: null, styles: ['flat'] };
  expect(host.store?.listMaterials().map(({ generationMeta }) => generationMeta)).toEqual([meta, meta]);
  expect(state().activePredictions).toEqual([]);
  expect(jobs.state.getState().predictionCount).toBe(0);
  expect(service.requests({ path: '/api/ai/predictions' })).toEqual([]);
});
