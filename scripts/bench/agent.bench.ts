// How long the agent's page freezes while a long response streams into a long conversation.
import tailwindcss from '@tailwindcss/vite';
import { offlineIconsPlugin } from '../build/offline-icons';
import { openPage } from './page';

export async function run(): Promise<void> {
  const page = await openPage('scripts/bench/agent.page.ts', [tailwindcss(), offlineIconsPlugin()]);
  await page.run('openConversation', 120);
  const { still, streaming } = await page.run<Record<'still' | 'streaming', number>>('streamLongResponse');
  console.log(
    `  longest pause   ${streaming.toFixed(0)} ms while 5,000 characters stream in (goal 50; without: ${still.toFixed(0)})`,
  );
  await page.close();
}
