import { StrictMode, useEffect } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { type FakeHost, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import type { AiJobSocketPhase, AiJobSocketState } from '@/desktop/shared/ai-jobs';
import { AIWebSocketProvider, type AIWebSocketValue, useAIWebSocket } from './AIWebSocketProvider';

const state = (phase: AiJobSocketPhase): AiJobSocketState => ({ phase, updatedAt: 1 });
let host: FakeHost;
let jobs: AIWebSocketValue;
const onUpdate = vi.fn();
const follow = (predictionId: string) =>
  jobs.registerPrediction({ predictionId, jobId: 'job', source: 'edit', onUpdate });

const Probe = () => {
  jobs = useAIWebSocket();
  return null;
};
const renderProvider = () =>
  render(
    <AIWebSocketProvider>
      <Probe />
    </AIWebSocketProvider>,
  );
const calls = () => host.log.filter((name) => name !== 'aiJobs.getState');
const sendPhase = (phase: AiJobSocketPhase) => host.send('aiJobs.onStateChanged', state(phase));

beforeEach(() => {
  host = installFakeBridge({
    'aiJobs.getState': state('idle'),
    'aiJobs.connect': state('connecting'),
    'aiJobs.reconnect': state('connecting'),
    'aiJobs.disconnect': state('closed'),
    'aiJobs.subscribe': state('connected'),
    'aiJobs.unsubscribe': state('connected'),
  });
});
afterEach(() => {
  vi.useRealTimers();
  onUpdate.mockReset();
});

it('connects for the first job, subscribes to each job once, and passes on its updates', async () => {
  await renderProvider();
  expect(calls()).toEqual([]);
  follow('a');
  follow('a');
  follow('b');
  follow('c');
  jobs.unregisterPrediction('unknown');
  jobs.unregisterPrediction('c');
  await expect.poll(() => [jobs.predictionCount, jobs.useFallbackPolling, jobs.isConnected]).toEqual([2, true, false]);
  expect(calls()).toEqual(['aiJobs.connect']);

  sendPhase('connected');
  await expect.poll(() => [jobs.useFallbackPolling, jobs.isConnected]).toEqual([false, true]);
  expect(host.calls('aiJobs.subscribe')).toEqual([[['a', 'b'], expect.stringMatching(/^[\w-]{10}$/)]]);

  const update = { type: 'prediction_completed', predictionId: 'a', status: 'completed' } as const;
  host.send('aiJobs.onMessage', { type: 'subscribed', predictionIds: ['a'] });
  host.send('aiJobs.onMessage', { ...update, predictionId: 'x' });
  host.send('aiJobs.onMessage', { type: 'prediction_failed', predictionId: 'a' });
  host.send('aiJobs.onMessage', { ...update, imageUrl: '/a.png', timestamp: 0 });
  expect(onUpdate.mock.calls).toEqual([
    [{ ...update, imageId: undefined, imageUrl: '/a.png', lastError: undefined, timestamp: expect.any(Number) }],
  ]);
  expect(onUpdate.mock.calls[0]?.[0].timestamp).toBeGreaterThan(0);

  jobs.unregisterPrediction('a');
  expect(host.calls('aiJobs.unsubscribe').at(-1)).toEqual([['a']]);
});

it.each<AiJobSocketPhase>(['closed', 'failed'])('connects again when the host reports "%s"', async (phase) => {
  await renderProvider();
  follow('a');
  await new Promise((resolve) => setTimeout(resolve)); // lets the response to `connect` arrive before the events below
  sendPhase('connected');
  await expect.poll(() => jobs.useFallbackPolling).toBe(false);
  sendPhase(phase);
  await expect.poll(() => jobs.useFallbackPolling).toBe(true);
  await expect.poll(() => host.calls('aiJobs.connect').length).toBe(2);
  sendPhase('connected');
  await expect.poll(() => jobs.useFallbackPolling).toBe(false);
  expect(host.calls('aiJobs.subscribe')).toHaveLength(2);
});

it('keeps trying while the host fails to respond', async () => {
  await renderProvider();
  host.respond('aiJobs.connect', () => {
    throw new Error('gone');
  });
  follow('a');
  await expect.poll(() => host.calls('aiJobs.connect').length).toBe(2);
  host.respond('aiJobs.connect', state('connected'));
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => jobs.isConnected).toBe(true);
});

it('closes an unused connection after a while', async () => {
  host.respond('aiJobs.getState', state('connected')); // as after a reload of the page
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await renderProvider();
  vi.advanceTimersByTime(29_999);
  follow('a');
  vi.advanceTimersByTime(60_000);
  jobs.unregisterPrediction('a');
  vi.advanceTimersByTime(29_999);
  expect(calls()).toEqual(['aiJobs.subscribe', 'aiJobs.unsubscribe']);
  vi.advanceTimersByTime(1);
  expect(calls().at(-1)).toBe('aiJobs.disconnect');
});

it('survives being mounted twice, and cleans up when unmounted', async () => {
  const Follower = () => {
    const { registerPrediction, unregisterPrediction } = useAIWebSocket();
    useEffect(() => {
      registerPrediction({ predictionId: 'a', jobId: 'job', source: 'generator', onUpdate });
      return () => unregisterPrediction('a');
    }, [registerPrediction, unregisterPrediction]);
    return <Probe />;
  };
  const { unmount } = await render(
    <StrictMode>
      <AIWebSocketProvider>
        <Follower />
      </AIWebSocketProvider>
    </StrictMode>,
  );
  expect(calls().slice(-2)).toEqual(['aiJobs.disconnect', 'aiJobs.connect']);
  expect(host.listeners('aiJobs.onStateChanged')).toBe(1);
  sendPhase('closed'); // a late event of the first mount
  sendPhase('connecting');
  sendPhase('connected');
  await expect.poll(() => jobs.isConnected).toBe(true);
  expect(host.calls('aiJobs.subscribe').at(-1)?.[0]).toEqual(['a']);

  await unmount();
  expect(calls().at(-1)).toBe('aiJobs.disconnect');
  expect([host.listeners('aiJobs.onStateChanged'), host.listeners('aiJobs.onMessage')]).toEqual([0, 0]);
});

it('throws when the hook is used outside the provider', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await expect(render(<Probe />)).rejects.toThrow('useAIWebSocket must be used within an AIWebSocketProvider');
});
