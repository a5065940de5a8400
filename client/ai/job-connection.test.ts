import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { HostApp } from '@/desktop/shell/app';
import { type Service, startService } from '@/service';
import { LONG_TIMEOUT } from '@/service/testing/test-service';
import { captureAccount } from '../account/account-scope';
import { openHostedPage } from '../testing/hosted-page';
import { AIJobConnection } from './job-connection';
import { createJobLink } from './job-links';
import type { AiJobUpdate } from './job-updates';
import { parseAiQueueResponse, placeAiOrder } from './queue-job';

let service: Service;
let host: DesktopHost;
let jobs: AIJobConnection;
let updates: AiJobUpdate[];

beforeEach(async () => {
  service = await startService();
  host = await openHostedPage(service);
  jobs = new AIJobConnection(createJobLink());
  jobs.start();
  updates = [];
  service.holdJobs({ hold: true });
  const { data } = await placeAiOrder({
    path: '/api/ai/queue',
    account: captureAccount(),
    choice: {},
    createBody: () => ({ prompt: 'A rocket' }),
  });
  const { jobId, predictionIds } = parseAiQueueResponse(data);
  for (const predictionId of predictionIds) {
    jobs.registerPrediction({ predictionId, jobId, source: 'edit', onUpdate: (update) => updates.push(update) });
  }
  await expect.poll(() => updates.length, LONG_TIMEOUT).toBeGreaterThan(0);
});
afterEach(async () => {
  vi.useRealTimers();
  jobs.stop();
  await endTestHosts();
  await service.close();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

test("a result isn't missed when the connection dies while the computer sleeps", async () => {
  service.dropSocket({ silent: true });
  await service.endJob({ status: 'completed' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  if (host.shell.app instanceof HostApp) host.shell.app.events.emit('resume');
  vi.advanceTimersByTime(10_000); // the service doesn't respond
  expect(jobs.state.getState().isConnected).toBe(false);
  vi.advanceTimersByTime(1000);
  await expect.poll(() => updates.at(-1)?.status, LONG_TIMEOUT).toBe('completed');
});

test('revoking the device closes the connection for good', async () => {
  service.revokeDevice();
  await expect.poll(() => host.store?.getAuthState().mode, LONG_TIMEOUT).toBe('unknown');
  expect(host.aiJobWebSocket?.getState()).toMatchObject({ phase: 'closed', canFallback: true });
  const count = service.requests({ path: '/api/ai/jobs/ws' }).length;
  jobs.reconnect();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(service.requests({ path: '/api/ai/jobs/ws' })).toHaveLength(count);
  expect(jobs.state.getState().isConnected).toBe(false);
});

test('without a connection, jobs are polled, and those unknown to the service count as failed', async () => {
  service.dropSocket({ refuseFor: 60_000 });
  await expect.poll(() => jobs.state.getState().isConnected, LONG_TIMEOUT).toBe(false);
  const forgotten: AiJobUpdate[] = [];
  const onUpdate = (update: AiJobUpdate) => forgotten.push(update);
  jobs.registerPrediction({ predictionId: 'forgotten', jobId: 'job', source: 'edit', startTime: 1, onUpdate });
  await service.endJob({ status: 'completed' });
  await expect.poll(() => updates.at(-1)?.status, LONG_TIMEOUT).toBe('completed');
  expect(forgotten).toMatchObject([{ status: 'failed', lastError: 'Generation not found' }]);
});
