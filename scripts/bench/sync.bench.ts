// The longest task of the page's main thread in the built application while a large account syncs to a new device,
// during the first sync and the next one. Counts processor time, which other programs don't affect.
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { OPTION_VERSIONS } from '@/client/sync/option-versions';
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { type Service, startService } from '@/service';
import { TestClient } from '@/service/testing/client';
import { startScreen } from '../../desktop/shell/testing/screen';
import { endApps, eventually, startApp } from '../../e2e/app';

const EMAIL = 'free@glimbra.example';
const IMAGES = 300;
/** One in this many images is as large as a generated one. */
const LARGE_EVERY = 6;
const EXPORTS = 300;
const PREVIEW_BYTES = 20_000;

export async function run(): Promise<void> {
  const endScreen = await startScreen();
  const service = await startService();
  const programs = mkdtempSync(join(tmpdir(), 'glimbra-programs-'));
  writeFileSync(join(programs, 'xdg-open'), '#!/bin/sh\nexit 0\n');
  chmodSync(join(programs, 'xdg-open'), 0o755);
  try {
    await fillAccount(service);
    const app = startApp({
      env: { GLIMBRA_API_BASE_URL: service.origin, PATH: `${programs}:${process.env.PATH}` },
    });
    const page = await app.page();
    await page.evaluate(`glimbra.app.signInWithGlimbra({ initialMode: 'signin' })`);
    await eventually('somebody is signed in', () => {
      service.signIn({ email: EMAIL });
      return page.evaluate<boolean>(`glimbra.app.getStatus().then(({ auth }) => auth.mode === 'signed-in')`);
    });
    await measure(page, 'first sync');
    const last = await readState(page);
    await page.reload();
    await measure(page, 'next sync', last);
  } finally {
    await endApps();
    await service.close();
    await endScreen();
    rmSync(programs, { recursive: true });
  }
}

async function fillAccount({ origin }: Service): Promise<void> {
  const client = new TestClient(origin);
  await client.signIn(EMAIL);
  const draw = (side: number) => {
    const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
    return sharp({ create: { width: side, height: side, channels: 3, background: 'white', noise } })
      .png()
      .toBuffer();
  };
  const [large, small] = [await draw(640), await draw(32)];
  const ids: string[] = [];
  for (let index = 0; index < IMAGES; index++) {
    const form = new FormData();
    // Bytes after the end of a PNG make each file distinct.
    const bytes = Buffer.concat([index % LARGE_EVERY === 0 ? large : small, Buffer.from(String(index))]);
    form.append('file', new File([bytes], `${index}.png`));
    const { body } = await client.post('/api/upload', form);
    ids.push((body.image as { readonly id: string }).id);
  }
  for (let index = 0; index < EXPORTS; index++) {
    await client.post('/api/history', {
      exportId: `export_${index}`,
      displayName: `Export ${index}`,
      sourceImageId: ids[index % ids.length],
      previewImage: `data:image/png;base64,${'A'.repeat(PREVIEW_BYTES)}`,
      presets: ['ios'],
      selectedSizes: {},
      customSizes: {},
      processingOptions: createDefaultProcessingOptions(),
      iconCount: 1,
      ...OPTION_VERSIONS,
    });
  }
}

interface TraceEvent {
  readonly pid: number;
  readonly tid: number;
  readonly name: string;
  /** Processor time in microseconds, which excludes other programs. */
  readonly tdur?: number;
  readonly args?: { readonly name?: string };
}

/** The processor time of the longest task on the page's main thread while `work` runs, in milliseconds. */
async function traceLongestTask(page: Page, work: () => Promise<void>): Promise<number> {
  const browser = page.context().browser();
  await browser?.startTracing(page, { categories: ['toplevel'] });
  await work();
  const trace: { traceEvents: TraceEvent[] } = JSON.parse(String(await browser?.stopTracing()));
  const thread = ({ pid, tid }: TraceEvent) => `${pid}:${tid}`;
  const pages = new Set(
    trace.traceEvents.filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain').map(thread),
  );
  const tasks = trace.traceEvents.filter((event) => pages.has(thread(event)));
  return tasks.reduce((longest, { tdur = 0 }) => Math.max(longest, tdur / 1000), 0);
}

const readState = (page: Page) => page.evaluate<DesktopSyncProgress | null>('glimbra.sync.getState()');

/** Measures the sync after `last`. By the time it starts, the screens that follow a sign-in or a start have opened. */
async function measure(page: Page, name: string, last: DesktopSyncProgress | null = null): Promise<void> {
  await waitFor(async () => (await readState(page))?.startedAt !== last?.startedAt);
  const longest = await traceLongestTask(page, () =>
    waitFor(async () => (await readState(page))?.phase === 'complete'),
  );
  const { startedAt, completedAt } = (await readState(page)) ?? {};
  const seconds = ((Number(completedAt) - Number(startedAt)) / 1000).toFixed(1);
  console.log(`  ${name}: the page was busy for ${longest.toFixed(0)} ms at most (goal 100), ${seconds} s in all`);
}

async function waitFor(isDone: () => Promise<boolean>): Promise<void> {
  while (!(await isDone())) await new Promise((resolve) => setTimeout(resolve, 50));
}
