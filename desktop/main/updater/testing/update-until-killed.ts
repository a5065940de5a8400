// An application that updates itself, in a process that a test kills halfway. It prints a line for each step.
import { writeSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { FakeShell } from '@/desktop/shell/testing/fake-shell';
import { Installation } from '../installation';
import { UpdateClient } from '../update-client';

const print = (step: string) => () => {
  writeSync(1, `${step}\n`);
};

export async function update(folder: string, updateKey: string, feedUrl: string): Promise<void> {
  const installation = new Installation(folder, { version: '1.0.0', updateKey });
  const client = new UpdateClient(
    { app: new FakeShell().app, installation, feedUrl, channel: null, autoDownload: true },
    {
      checking: print('checking'),
      available: print('available'),
      notAvailable: print('not available'),
      progress: ({ percent }) => percent === 100 && print('loaded')(),
      downloaded: print('downloaded'),
      failed: (error) => console.error(error),
    },
  );
  const { download } = await client.check();
  await download;
  await client.quitAndInstall(false);
  print('installed')();
  await setTimeout(10_000); // until the test kills the process
}
