// Times the application from its start until the editor is usable, compared with an empty application window of the
// same browser. Also measures the host's memory while no window is open.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../../desktop/shell/engine/browser';
import { findBrowser } from '../../desktop/shell/find-browser.mjs';
import { startScreen } from '../../desktop/shell/testing/screen';
import { endApps, findPage, startApp } from '../../e2e/app';

const RUNS = 7;
/** The first runs create the profiles, and take longer: the browser caches scripts only when a page stays open. */
const FIRST_RUNS = 2;
const FIRST_RUN_MS = 3000;
const IDLE_MS = 5000;

export async function run(): Promise<void> {
  const endScreen = await startScreen();
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-bench-'));
  try {
    const ours: number[] = [];
    const empty: number[] = [];
    for (let run = 0; run < FIRST_RUNS; run++) {
      await timeApp(join(folder, 'app'), FIRST_RUN_MS);
      await timeEmptyWindow(join(folder, 'empty'), FIRST_RUN_MS);
    }
    // The two alternate because the load of the machine varies.
    for (let run = 0; run < RUNS; run++) {
      ours.push(await timeApp(join(folder, 'app')));
      empty.push(await timeEmptyWindow(join(folder, 'empty')));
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

async function timeApp(folder: string, stayMs = 0): Promise<number> {
  const start = Date.now();
  const app = startApp({ folder });
  const page = await findPage(join(folder, 'engine/main'), () => true);
  const time = (await waitFor(page, CLICKABLE)) - start;
  await page.evaluate('glimbra.app.continueAsGuest()'); // so that later starts show the editor at once
  await wait(stayMs);
  await app.end();
  return time;
}

async function timeEmptyWindow(profileFolder: string, stayMs = 0): Promise<number> {
  const start = Date.now();
  const browser = await launchBrowser({
    executable: findBrowser() ?? '',
    profileFolder,
    display: 'x11',
    size: { width: 1360, height: 900 },
    startUrl: 'data:text/html,Empty',
    pageHost: 'renderer.glimbra.localhost',
    pagePort: 1,
    opensTestPort: true,
  });
  const page = await findPage(profileFolder, (candidate) => candidate.url().startsWith('data:'));
  const time = (await waitFor(page, PAINTED)) - start;
  await wait(stayMs);
  await browser.close();
  return time;
}

/** True once the page has a button that nothing covers. */
const CLICKABLE = `[...document.querySelectorAll('button')].some((button) => {
  const { x, y, width, height } = button.getBoundingClientRect();
  return button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
})`;
const PAINTED = `performance.getEntriesByType('paint').length > 0`;

/** The time at which the condition first held in the page, in milliseconds since 1970. */
async function waitFor(page: Page, condition: string): Promise<number> {
  // The application's pages forbid `eval`, which Playwright needs for a condition given as text.
  const check = new Function(`return ${condition} && performance.timeOrigin + performance.now()`);
  const time = await page.waitForFunction(check as () => unknown);
  return Number(await time.jsonValue());
}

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
