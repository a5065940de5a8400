// From the start of the application until its editor is on the screen, beside an empty application window of the same
// engine; and what the host keeps in memory while no window is open.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../../desktop/shell/engine/browser';
import { findBrowser } from '../../desktop/shell/find-browser.mjs';
import { endApps, findPage, startApp } from '../../e2e/app';
import startScreen from '../../e2e/screen';

const RUNS = 7;
const IDLE_MS = 5000;

export async function run(): Promise<void> {
  const endScreen = await startScreen();
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-bench-'));
  try {
    const ours: number[] = [];
    const empty: number[] = [];
    // Alternating, as the machine's other work comes and goes. The first round makes the profiles and doesn't count.
    for (let round = 0; round <= RUNS; round++) {
      const times = [await timeApp(join(folder, 'app')), await timeEmptyWindow(join(folder, 'empty'))] as const;
      if (round === 0) continue;
      ours.push(times[0]);
      empty.push(times[1]);
    }
    const ratios = ours.map((time, round) => time / (empty[round] ?? Number.NaN));
    console.log(`  application      ${median(ours).toFixed(0)} ms`);
    console.log(`  empty window     ${median(empty).toFixed(0)} ms`);
    console.log(`  ratio            ${median(ratios).toFixed(2)} (goal 1.5)`);
    console.log(`  idle host        ${(await measureIdleHost(folder)).toFixed(0)} MB (goal under 150)`);
  } finally {
    await endApps();
    rmSync(folder, { recursive: true, force: true });
    await endScreen();
  }
}

async function timeApp(folder: string): Promise<number> {
  const start = Date.now();
  const app = startApp({ folder });
  const page = await app.page();
  const time = (await timeOfContent(page, 'button')) - start;
  await page.evaluate('glimbra.app.continueAsGuest()'); // from the second start on, the editor comes at once
  await app.end();
  return time;
}

async function timeEmptyWindow(profileFolder: string): Promise<number> {
  const start = Date.now();
  const browser = await launchBrowser({
    executable: findBrowser() ?? '',
    profileFolder,
    display: 'x11',
    size: { width: 1360, height: 900 },
    startAddress: 'data:text/html,Empty',
    pageHost: 'renderer.glimbra.localhost',
    pagePort: 1,
    opensTestPort: true,
  });
  const page = await findPage(profileFolder, (one) => one.url().startsWith('data:'));
  const time = (await timeOfContent(page, 'body')) - start;
  await browser.close();
  return time;
}

/** When the page had drawn its largest part, as it noted itself: so watching doesn't count. */
const timeOfContent = (page: Page, awaited: string): Promise<number> =>
  page.evaluate(`(async () => {
    const draw = () => new Promise(requestAnimationFrame);
    while (!document.querySelector('${awaited}')) await draw();
    let time = 0;
    const note = (list) => { time = list.getEntries().at(-1).startTime; };
    new PerformanceObserver(note).observe({ type: 'largest-contentful-paint', buffered: true });
    while (!time) await draw();
    return performance.timeOrigin + time;
  })()`);

async function measureIdleHost(folder: string): Promise<number> {
  const app = startApp({ folder: join(folder, 'app'), args: ['--background'] });
  await wait(IDLE_MS);
  const status = readFileSync(`/proc/${app.processId}/status`, 'utf8');
  await app.end();
  return Number(/VmRSS:\s*(\d+)/.exec(status)?.[1]) / 1024;
}

function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
