// Checks that the application gets the results of its AI jobs, whatever happens to the connection.
import type { Page } from 'playwright-core';
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { type Service, startService } from '@/service';
import type * as probe from './ai-jobs.page';
import { endApps, eventually } from './app';
import { buildPageScript } from './page-script';
import { startSignedIn } from './signed-in';

let script: string;
let service: Service;
let page: Page;

beforeAll(async () => {
  script = await buildPageScript('e2e/ai-jobs.page.tsx');
});
beforeEach(async () => {
  service = await startService();
  ({ page } = await startSignedIn(service));
  service.holdJobs({ hold: true });
  await page.evaluate(script);
});
afterEach(async () => {
  await endApps();
  await service.close();
});

const followNewJob = () => page.evaluate<string>('probe.followNewJob()');
const read = () => page.evaluate<ReturnType<typeof probe.read>>('probe.read()');
const isConnected = async () => (await read()).isConnected;
const countSockets = () => service.requests({ path: '/api/ai/jobs/ws' }).length;

it('reconnects after an interruption and after a restart of the service, and gets the updates that it missed', async () => {
  const predictionId = await followNewJob();
  await eventually('the socket is open', isConnected);
  service.dropSocket({ refuseFor: 1500 });
  await eventually('the page is told to poll', async () => (await read()).hasToPoll);
  await service.endJob({ status: 'completed' });
  const end = await eventually('the end is known', async () => (await read()).ends[0] ?? null);
  expect(end).toMatchObject({ predictionId, status: 'completed', imageUrl: expect.stringContaining('/api/static/') });

  await followNewJob();
  await eventually('the socket is open', isConnected);
  await service.close();
  await eventually('the page is told to poll', async () => (await read()).hasToPoll);
  service = await startService({ port: Number(new URL(service.origin).port) });
  const lost = await eventually('the lost job is known to be lost', async () => (await read()).ends[1] ?? null);
  expect(lost).toMatchObject({ status: 'failed', lastError: 'Generation not found' });
});

it('has only one socket, however often the page reloads', async () => {
  await followNewJob();
  await eventually('the socket is open', isConnected);
  for (let load = 0; load < 3; load++) {
    await page.reload();
    await page.evaluate(script);
    await followNewJob();
    await eventually('the page knows the socket', isConnected);
  }
  expect(countSockets()).toBe(1);
});
