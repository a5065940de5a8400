import { expect, test } from 'vitest';
import type { BackgroundRemovalProgress } from '@/lib/background-removal/messages';
import { mergePhaseProgress } from './remove-background';

test('the progress bar fills only once, from loading to the end of the work', () => {
  const shown: number[] = [];
  const report = mergePhaseProgress(({ progress }) => shown.push(progress));
  const say = (phase: BackgroundRemovalProgress['phase'], ...steps: number[]) => {
    for (const progress of steps) report({ phase, progress, detail: '' });
  };
  say('downloading', 0, 40, 100);
  say('processing', 0, 5);
  say('downloading', 71);
  say('processing', 10, 90, 100);
  expect(shown).toEqual([0, 20, 50, 50, 53, 53, 55, 95, 100]);
});
