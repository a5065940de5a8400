import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { toUpdateKey } from '@/scripts/package/signing-key';
import { type Service, startService } from '@/service';
import { createTestFolder, removeTestStores } from '../testing/test-store';
import {
  createSigningKey,
  installRelease,
  publishTestRelease,
  readCurrentRelease,
  readNextRelease,
} from './testing/releases';

// Each test starts processes that compile their code first.
vi.setConfig({ testTimeout: 120_000 });

const signingKey = createSigningKey();
let service: Service;

beforeAll(async () => {
  const feed = createTestFolder();
  await publishTestRelease(feed, '1.1.0', signingKey);
  service = await startService({ feed });
});
afterAll(async () => {
  await service.close();
  removeTestStores();
});

const LAUNCH = `
  import { runnerImport } from 'vite';
  const [path, ...args] = process.argv.slice(1);
  const { module } = await runnerImport(path, { configFile: false, resolve: { tsconfigPaths: true } });
  await module.update(...args);`;

/** Kills the process `delay` milliseconds after it has reported the step. */
async function updateUntil(step: string, delay: number, folder: string): Promise<void> {
  const path = `${import.meta.dirname}/testing/update-until-killed.ts`;
  const args = [path, folder, toUpdateKey(signingKey), `${service.origin}/updates/stable`];
  const child = spawn(process.execPath, ['--input-type=module', '-e', LAUNCH, ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const exit = once(child, 'exit');
  for await (const line of createInterface(child.stdout)) {
    if (line === step) setTimeout(delay).then(() => child.kill('SIGKILL'));
  }
  expect(await exit).toEqual([null, 'SIGKILL']);
}

it.concurrent.each([
  ['available', 0],
  ['loaded', 0],
  ['loaded', 20],
  ['downloaded', 1],
])(
  'an update killed at the step "%s" (%i ms later) leaves a complete version, and the next update works',
  async (step, delay) => {
    const { folder } = installRelease('1.0.0', signingKey);
    await updateUntil(step, delay, folder);
    expect(['1.0.0', '1.1.0']).toContain(readCurrentRelease(folder));
    await updateUntil('installed', 0, folder);
    expect([readCurrentRelease(folder), readNextRelease(folder)]).toEqual(['1.0.0', '1.1.0']);
    expect(readdirSync(folder).sort()).toEqual(['current', 'glimbra', 'next', 'versions']);
  },
);
