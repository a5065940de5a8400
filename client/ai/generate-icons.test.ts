import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import { openTestService } from '@/service/testing/test-service';
import { useCreditsStore } from '@/stores/credits';
import { useGeneratorStore } from '@/stores/generator';
import { openHostedPage } from '../testing/hosted-page';
import { generateIcons } from './generate-icons';

const [model] = getBuiltInAiModelCatalog().generation;
if (!model) throw new Error('There is no model.');
const texts = {
  tooManyReferences: 'Too many',
  serverError: 'Please wait',
  enterDescription: 'Describe',
  selectStyle: 'Choose',
  concurrentJobLimitMessage: '',
  network: 'Offline',
  unauthorized: 'Sign in',
};
const queueGeneration = vi.fn(async () => {});
const onOpenCreditsDialog = vi.fn();
const store = useGeneratorStore.getState;
const generate = (changes: Partial<typeof model> = {}) =>
  generateIcons({
    follower: { queueGeneration },
    model: { ...model, ...changes },
    realtimeSearching: false,
    price: 450,
    onOpenCreditsDialog,
    texts,
  });

const service = await openTestService();
beforeEach(async () => {
  vi.clearAllMocks();
  service.reset();
  useGeneratorStore.setState(useGeneratorStore.getInitialState());
  useCreditsStore.getState().reset();
  await openHostedPage(service);
  store().setDescription('A fox');
  store().setSelectedStyle('flat');
});
afterEach(async () => {
  await endTestHosts();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

test('reports a missing description or style', async () => {
  store().setDescription(' \n');
  await generate();
  expect(store().error).toBe('Describe');
  store().setDescription('A fox');
  store().setSelectedStyle(null);
  await generate();
  expect(store().error).toBe('Choose');
  expect([queueGeneration.mock.calls, store().isOnCooldown]).toEqual([[], false]);
});

test("orders no more images than the user's limit allows", async () => {
  store().setBatchSize(7);
  store().setMaxBatchSize(4);
  await generate();
  expect(queueGeneration).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ description: 'A fox', style: 'flat', numImages: 4 }),
    texts,
  );
});

test('the credits dialog opens only when the balance is known to be empty', async () => {
  service.answerNext({ path: '/api/credits/balance', status: 0, times: 2 });
  await useCreditsStore.getState().fetchBalance();
  await generate();
  expect([store().error, onOpenCreditsDialog.mock.calls, queueGeneration.mock.calls]).toEqual(['Offline', [], []]);
  await generate();
  expect([store().error, queueGeneration.mock.calls.length]).toEqual([null, 1]);

  service.answerNext({ path: '/api/credits/balance', status: 401, times: 2 });
  useCreditsStore.getState().reset();
  await generate();
  expect([store().error, onOpenCreditsDialog.mock.calls]).toEqual(['Sign in', []]);

  useCreditsStore.getState().setBalance(0); // out of date because credits were bought on another device
  await generate();
  expect([onOpenCreditsDialog.mock.calls.length, queueGeneration.mock.calls.length]).toEqual([0, 2]);
  service.setCredits({ credits: 0 });
  await useCreditsStore.getState().fetchBalance();
  await generate();
  expect([onOpenCreditsDialog.mock.calls.length, queueGeneration.mock.calls.length]).toEqual([1, 2]);
});

test.each([
  [{ maxReferenceImages: 1 }, 'Too many', []],
  [{ maxReferenceImages: 2 }, null, [['a.png', 'b.png']]],
  [{ maxReferenceImages: 0 }, null, [[]]],
  [{ supportsReferenceImages: false }, null, [[]]],
])('two references for a model with %j give the error %j', async (changes, error, sent) => {
  store().setSelectedReferences(['a.png', 'b.png']);
  await generate(changes);
  expect(store().error).toBe(error);
  expect(queueGeneration.mock.calls).toMatchObject(sent.map((references) => [{ references }, texts]));
});
