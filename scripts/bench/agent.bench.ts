// The agent's page in the built application: an answer of 5,000 characters that streams, and a conversation of 120
// messages. Build it in: `VITE_GLIMBRA_AGENT_MODE=true npm run bench -- agent`.
import type { Page } from 'playwright-core';
import { startService } from '@/service';
import { endApps } from '../../e2e/app';
import startScreen from '../../e2e/screen';
import { startSignedIn } from '../../e2e/signed-in';

export async function run(): Promise<void> {
  if (process.env.VITE_GLIMBRA_AGENT_MODE?.trim().toLowerCase() !== 'true') {
    console.log('  left out: this build has no agent (VITE_GLIMBRA_AGENT_MODE=true)');
    return;
  }
  const endScreen = await startScreen();
  const service = await startService();
  try {
    const { page } = await startSignedIn(service);
    await page.getByTestId('editor-mode-switcher').getByRole('button', { name: 'Agent' }).click();
    await page.getByTestId('agent-chat-empty').waitFor();
    await page.waitForTimeout(2000);
    await page.evaluate(WATCH_PAUSES);
    await page.waitForTimeout(3000);
    await report(page, 'nothing to do');

    await page.getByRole('textbox').fill('#long');
    await page.keyboard.press('Enter');
    const stop = page.getByRole('button', { name: 'Stop generating' });
    await stop.waitFor();
    await stop.waitFor({ state: 'hidden', timeout: 60_000 });
    await report(page, 'long answer');

    for (const [title, last] of [
      ['Draw a star', 'Which one do you like'],
      ['Many questions about icons', 'Answer 60'],
    ] as const) {
      const start = performance.now();
      await page.getByText(title).click();
      await page.getByText(last).waitFor();
      await report(page, title, `${(performance.now() - start).toFixed(0)} ms until it shows, `);
    }
  } finally {
    await endApps();
    await service.close();
    await endScreen();
  }
}

const WATCH_PAUSES = `{
  const pauses = [];
  const keep = (list) => pauses.push(...list.getEntries().map(({ duration }) => duration));
  new PerformanceObserver(keep).observe({ type: 'longtask' });
  window.takePauses = () => pauses.splice(0);
}`;

async function report(page: Page, what: string, more = ''): Promise<void> {
  const pauses = await page.evaluate<number[]>('takePauses()');
  const longest = pauses.length > 0 ? Math.max(...pauses).toFixed(0) : 'none';
  console.log(`  ${what.padEnd(28)}${more}${pauses.length} pauses above 50 ms, longest ${longest} (goal none)`);
}
