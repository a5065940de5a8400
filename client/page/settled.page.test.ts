import { expect, test, vi } from 'vitest';
import { scheduleAfterPageSettled } from './settled';

test('background work starts once visible images have been stable for a while, unless it was cancelled', async () => {
  vi.useFakeTimers();
  const image = document.body.appendChild(new Image(20, 20));
  let isComplete = false;
  Object.defineProperty(image, 'complete', { get: () => isComplete });
  const work = vi.fn();
  const cancelled = vi.fn();

  scheduleAfterPageSettled(work);
  const cancel = scheduleAfterPageSettled(cancelled);
  await vi.advanceTimersByTimeAsync(1900);
  expect(work).not.toHaveBeenCalled();
  isComplete = true;
  image.dispatchEvent(new Event('load'));
  cancel();
  await vi.advanceTimersByTimeAsync(300);
  expect(work).toHaveBeenCalledOnce();
  expect(cancelled).not.toHaveBeenCalled();
  vi.useRealTimers();
});
