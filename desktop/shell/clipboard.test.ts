import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { clipboard } from './clipboard';
import { runProgram } from './run-program';
import { answerDialog, startScreen } from './testing/screen';

vi.setConfig({ testTimeout: 60_000 }); // programs with windows start slowly on a busy machine

let endScreen = async () => {};

beforeAll(async () => {
  endScreen = await startScreen();
});

afterAll(() => endScreen());

test('other programs can paste what was copied', async () => {
  await clipboard.writeText('glb_local_größe "1" $HOME');
  const entry = runProgram('zenity', ['--entry', '--title=Paste'], { env: { LC_ALL: 'C.UTF-8' } });
  const pasted = await answerDialog('Paste', entry, 'ctrl+a', 'ctrl+v', 'Return');
  expect(pasted?.output).toBe('glb_local_größe "1" $HOME\n');
});

test('copying fails without a screen', async () => {
  const display = process.env.DISPLAY;
  delete process.env.DISPLAY;
  await expect(clipboard.writeText('text')).rejects.toThrow();
  process.env.DISPLAY = display;
});
