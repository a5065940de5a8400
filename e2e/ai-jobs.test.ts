// How the application hears of its AI jobs, whatever happens to the connection.
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { type Service, startService } from '@/service';
import type * as probe from './ai-jobs.page';
import { endApps, eventually, startApp } from './app';

let script: string;
let service: Service;
let page: Page;
/** In place of the browser in which one signs in. */
const programs = mkdtempSync(join(tmpdir(), 'glimbra-programs-'));

beforeAll(async () => {
  writeFileSync(join(programs, 'xdg-open'), '#!/bin/sh\nexit 0\n');
  chmodSync(join(programs, 'xdg-open'), 0o755);
  script = await buildProbe();
  return () => rmSync(programs, { recursive: true });
});
beforeEach(async () => {
  service = await startService();
  const app = startApp({
    env: { GLIMBRA_API_BASE_URL: service.origin, PATH: `${programs}:${process.env.PATH}` },
  });
  page = await app.page();
  await page.evaluate(() => window.glimbra?.app.signInWithGlimbra({ initialMode: 'signin' }));
  await eventually('somebody is signed in', () => {
    service.signIn(); // the newest sign-in may be one that is only prepared
    return page.evaluate(async () => (await window.glimbra?.app.getStatus())?.auth.mode === 'signed-in');
  });
  service.holdJobs({ hold: true });
  await page.evaluate(script);
});
afterEach(async () => {
  await endApps();
  await service.close();
});

async function buildProbe(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: {
      write: false,
      rolldownOptions: {
        input: resolve(import.meta.dirname, 'ai-jobs.page.tsx'),
        preserveEntrySignatures: 'strict',
        output: { format: 'iife', name: 'globalThis.probe' },
      },
    },
  });
  const [bundle] = [result].flat();
  if (!bundle || !('output' in bundle)) throw new Error('The probe was not built.');
  return bundle.output[0].code;
}

const followNewJob = () => page.evaluate<string>('probe.followNewJob()');
const read = () => page.evaluate<ReturnType<typeof probe.read>>('probe.read()');
const isConnected = async () => (await read()).isConnected;
const countSockets = () => service.requests({ path: '/api/ai/jobs/ws' }).length;

it('comes back after a loss and after a restart of the service, and learns what it has missed', async () => {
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

it('has one socket, however often the page loads anew', async () => {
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
