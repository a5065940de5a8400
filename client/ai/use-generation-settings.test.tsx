import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import { getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import { useGeneratorStore } from '@/stores/generator';
import { saveGenerationSettings } from './generation-settings';
import { useGenerationModels } from './use-generation-models';
import { useGenerationSettings } from './use-generation-settings';

const catalog = getBuiltInAiModelCatalog();
const DEFAULT = catalog.defaults.generation;
const store = useGeneratorStore.getState;

beforeEach(() => {
  localStorage.clear();
  useGeneratorStore.setState(useGeneratorStore.getInitialState());
});
afterEach(() => void vi.useRealTimers());

type ApiResponse = RemoteApiResponse | Promise<RemoteApiResponse>;

async function open(userId: string | null, settings: ApiResponse, models: ApiResponse = sampleResponse(catalog)) {
  const respond = ({ url }: RemoteApiRequest) => Promise.resolve(url.includes('/models') ? models : settings);
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: userId ?? undefined }),
    'api.request': respond,
  });
  const hook = await renderHook(
    ({ user }: { user: string | null } = { user: userId }) => {
      useGenerationSettings(user);
      return useGenerationModels();
    },
    { initialProps: { user: userId } },
  );
  return { hook, writes: () => host.calls('api.request').filter(([{ method }]) => method === 'PUT') };
}

const isReady = (hook: { readonly result: { readonly current: { readonly isLoading: boolean } } }) =>
  expect.poll(() => store().settingsLoaded && !hook.result.current.isLoading).toBe(true);
const shown = () => [store().selectedModel, store().batchSize];

test.each([
  ['too many images', { preferredModel: 'flux-3-image', batchSize: 10 }, ['flux-3-image', 4]],
  ['a renamed model', { preferredModel: 'gpt-image-2.5-flare-low', batchSize: 0 }, ['gpt-image-2.6-flare-low', 2]],
  ['an unknown model', { preferredModel: 'constructor' }, [DEFAULT, 2]],
  ['a new account', { preferredModel: null, batchSize: null }, [DEFAULT, 2]],
])("the account's settings are adapted for display, and not written back: %s", async (_, settings, expected) => {
  const { hook, writes } = await open('ada', sampleResponse(settings));
  await isReady(hook);
  await expect.poll(shown).toEqual(expected);
  expect(writes()).toEqual([]);
});

test('a model that only the service lists stays selected while the catalogue is loading', async () => {
  const later = Promise.withResolvers<RemoteApiResponse>();
  const { hook } = await open('ada', sampleResponse({ preferredModel: 'brand-new' }), later.promise);
  await expect.poll(() => store().settingsLoaded).toBe(true);
  expect(store().selectedModel).toBe('brand-new');
  const [first] = catalog.generation;
  later.resolve(sampleResponse({ ...catalog, generation: [{ ...first, id: 'brand-new' }, ...catalog.generation] }));
  await isReady(hook);
  expect([store().selectedModel, hook.result.current.model?.id]).toEqual(['brand-new', 'brand-new']);
});

test('a choice made while the settings are loading is kept, but not for the next user', async () => {
  const later = Promise.withResolvers<RemoteApiResponse>();
  const { hook } = await open('ada', later.promise);
  store().setSelectedModel('flux-3-image');
  later.resolve(sampleResponse({ preferredModel: 'qwen-image-3', batchSize: 3 }));
  await isReady(hook);
  expect(shown()).toEqual(['flux-3-image', 3]);
  localStorage.setItem('ai_advanced_config', '{"batchSize":3}');
  await hook.rerender({ user: null });
  await expect.poll(shown).toEqual([DEFAULT, 2]);
  expect(store().maxBatchSize).toBe(2);
});

test("settings that can't be loaded at the start are loaded later", async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await open('ada', sampleResponse(null, 503));
  await expect.poll(() => store().settingsLoaded).toBe(true);
  expect(shown()).toEqual([DEFAULT, 2]);
  installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({ preferredModel: 'flux-3-image', batchSize: 1 }),
  });
  vi.advanceTimersByTime(5000);
  await expect.poll(shown).toEqual(['flux-3-image', 1]);
});

test('the settings are also loaded if the connection returns only after an hour', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await open('ada', sampleResponse(null, 503));
  await vi.advanceTimersByTimeAsync(3_600_000);
  installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({ preferredModel: 'flux-3-image', batchSize: 1 }),
  });
  window.dispatchEvent(new Event('online'));
  await expect.poll(shown).toEqual(['flux-3-image', 1]);
});

test('each choice is stored separately, even over damaged settings', async () => {
  localStorage.setItem('ai_advanced_config', '{');
  await saveGenerationSettings(false, { batchSize: 1 });
  await saveGenerationSettings(false, { preferredModel: 'flux-3-image' });
  expect(localStorage.getItem('ai_advanced_config')).toBe('{"batchSize":1,"preferredModel":"flux-3-image"}');
});
