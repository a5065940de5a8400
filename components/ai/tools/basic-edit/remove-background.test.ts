import { expect, test } from 'vitest';
import type { BackgroundRemovalProgress } from '@/lib/background-removal/messages';
import { mergePhaseProgress } from './remove-background';

test('the progress bar fills only once, from loading to the end of the work', () => {
  const shown: number[] = [];
  const report = mergePhaseProgress(({ progress }) => shown.push(progress));
  const reportSteps = (phase: BackgroundRemovalProgress['phase'], ...steps: number[]) => {
    for (const progress of steps) report({ phase, progress, detail: '' });
  };
  reportSteps('downloading', 0, 40, 100);
  reportSteps('processing', 0, 5);
  reportSteps('downloading', 71);
  reportSteps('processing', 10, 90, 100);
  expect(shown).toEqual([0, 20, 50, 50, 53, 53, 55, 95, 100]);
});
