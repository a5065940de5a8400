import { afterEach, beforeEach, expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Skeleton } from './Skeleton';

const setMotion = (value: 'reduce' | 'no-preference') =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] });
beforeEach(() => setMotion('no-preference'));
afterEach(() => setMotion('reduce'));

test("skeletons out of view aren't animated, so that an idle window doesn't keep rendering", async () => {
  const { container } = await render(
    <div className="h-40 overflow-auto">
      <Skeleton className="size-20" />
      <Skeleton className="mt-[5000px] size-20" />
    </div>,
  );
  const [list, first, last] = container.querySelectorAll('div');
  const findAnimated = () =>
    document.getAnimations().flatMap(({ effect }) => (effect instanceof KeyframeEffect ? effect.target : []));
  await expect.poll(findAnimated).toEqual([first]);
  list?.scrollTo({ top: 9999 });
  await expect.poll(findAnimated).toContain(last);
});
