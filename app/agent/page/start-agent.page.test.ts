import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { useSessionStore } from '@/stores/session';
import { type AgentStart, AgentStarter } from './start-agent';

beforeEach(() => useSessionStore.getState().reset());

function start(userId: string | undefined) {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId }),
    'api.request': sampleResponse({ token: 'agent_1' }),
  });
  const shown: AgentStart[] = [];
  const leave = vi.fn();
  const starter = new AgentStarter((next) => shown.push(next), leave);
  starter.open();
  onTestFinished(() => starter.close());
  const requests = () => host.calls('api.request').map(([request]) => request.expectedNamespace);
  return { host, starter, shown, leave, requests };
}

test('sends guests to the editor', async () => {
  const { leave, requests } = start(undefined);
  await vi.waitFor(() => expect(leave).toHaveBeenCalledOnce());
  expect(requests()).toEqual([]);
});

test('requests one token for each user', async () => {
  const { host, shown, requests } = start('ada');
  await vi.waitFor(() => expect(shown.at(-1)).toMatchObject({ phase: 'ready', agentAuthToken: 'agent_1' }));
  host.send('app.onStatusUpdated', sampleStatus({ userId: 'ada' }));
  host.send('app.onStatusUpdated', sampleStatus({ userId: 'ben' }));
  await vi.waitFor(() => expect(shown.at(-1)).toMatchObject({ session: { user: { id: 'ben' } } }));
  expect(requests()).toEqual(['user:ada', 'user:ben']);
  expect(useSessionStore.getState().session?.user.id).toBe('ben');
});

test("retries after a failure, on demand and with the host's next status", async () => {
  const { host, starter, shown } = start('ada');
  host.respond('api.request', sampleResponse({}));
  await vi.waitFor(() => expect(shown.at(-1)).toEqual({ phase: 'error', message: 'Desktop Agent token is missing.' }));
  host.respond('api.request', () => Promise.reject(new Error('fetch failed')));
  await starter.start();
  expect(shown.at(-1)).toEqual({ phase: 'error', message: 'Unable to start Desktop Agent.' });
  host.respond('api.request', sampleResponse({ token: 'agent_2' }));
  host.send('app.onStatusUpdated', sampleStatus({ userId: 'ada' }));
  await vi.waitFor(() => expect(shown.at(-1)).toMatchObject({ agentAuthToken: 'agent_2' }));
});
