import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { type FakeHost, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { useGeneratorStore } from '@/stores/generator';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { AIWebSocketProvider } from './AIWebSocketProvider';
import { useGenerationFollower } from './use-generation-follower';

let host: FakeHost;
const polls = () =>
  host
    .calls('api.request')
    .map(([{ url }]) => url)
    .filter((url) => url.startsWith('/api/ai/predictions'));

beforeEach(() => {
  useGeneratorStore.getState().resetAll();
  useSessionStore.getState().setSession(sampleSession('a'));
  const closed = { phase: 'closed', updatedAt: 1 } as const;
  host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'a' }),
    'api.request': sampleResponse({ predictions: [{ predictionId: 'p', jobId: 'j', status: 'processing' }] }),
    'aiJobs.getState': closed,
    'aiJobs.connect': closed,
    'aiJobs.subscribe': closed,
    'aiJobs.unsubscribe': closed,
    'aiJobs.disconnect': closed,
  });
});
afterEach(() => {
  vi.useRealTimers();
  useSessionStore.getState().reset();
});

it('polls only while the socket is closed, and follows jobs queued by agents', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const reload = vi.fn(async () => true);
  await renderHook(() => useGenerationFollower(reload), { wrapper: AIWebSocketProvider });
  const event = { tool: 'glimbra_ai_generate', jobId: 'j', predictionIds: ['p', 'q'] };
  host.send('mcp.onAIQueued', { ...event, generatedAt: Date.now() });
  await expect.poll(polls).toEqual(['/api/ai/predictions?predictionIds=p%2Cq']);
  vi.advanceTimersByTime(4999);
  expect(polls()).toHaveLength(1);
  vi.advanceTimersByTime(1);
  await expect.poll(polls).toHaveLength(2);

  host.send('aiJobs.onStateChanged', { phase: 'connected', updatedAt: 2 });
  await expect.poll(() => host.calls('aiJobs.subscribe').map(([ids]) => ids)).toEqual([['p', 'q']]);
  await new Promise((resolve) => setTimeout(resolve, 20));
  vi.advanceTimersByTime(60_000);
  expect(polls()).toHaveLength(2);

  const update = { type: 'prediction_completed', predictionId: 'p', status: 'completed', imageId: 'i' } as const;
  host.send('aiJobs.onMessage', update);
  expect(reload).toHaveBeenCalledWith({ selectImageId: 'i', syncFreeResults: true });
  expect(useGeneratorStore.getState().activePredictions.map(({ predictionId }) => predictionId)).toEqual(['q']);

  // Jobs that have been pending for long are polled less often.
  useGeneratorStore.getState().setActivePredictions(([first]) => (first ? [{ ...first, startTime: 0 }] : []));
  host.send('aiJobs.onStateChanged', { phase: 'closed', updatedAt: 3 });
  await expect.poll(polls).toHaveLength(3);
  vi.advanceTimersByTime(9999);
  expect(polls()).toHaveLength(3);
  vi.advanceTimersByTime(1);
  await expect.poll(polls).toHaveLength(4);
});
