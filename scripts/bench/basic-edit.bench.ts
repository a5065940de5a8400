// Editing a 4096-pixel image on this device: the frame rate of each tool, and the peak memory after fifty erasures.
import tailwindcss from '@tailwindcss/vite';
import { offlineIconsPlugin } from '../build/offline-icons';
import { openPage } from './page';

export async function run(): Promise<void> {
  const page = await openPage('scripts/bench/basic-edit.page.ts', [tailwindcss(), offlineIconsPlugin()]);
  const opened = await page.run<number>('openDialog', 4096);
  console.log(`  opened after         ${opened.toFixed(0)} ms`);
  const { still = 0, ...tools } = await page.run<Record<string, number>>('countFrames');
  for (const [tool, frames] of Object.entries(tools)) {
    console.log(`  ${tool.padEnd(20)} ${frames.toFixed(0)} frames a second (still: ${still.toFixed(0)}; goal 60)`);
  }
  const spot = await page.run<number>('eraseSpots', 50);
  console.log(`  one of 50 erasures   ${spot.toFixed(0)} ms`);
  console.log(`  memory at the peak   ${(await page.measurePeakMemory()) ?? '?'} MB (goal 1500)`);
  await page.close();
}
