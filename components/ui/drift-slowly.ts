const STEP_MS = 1000;

/**
 * A ref for large soft lights that drift: has the animations inside move once a second, in steps too small to see.
 * Drawn for each frame, they would keep a computer without a graphics card busy.
 */
export function driftSlowly(element: Element | null): (() => void) | undefined {
  if (!element) return;
  const animations = element.getAnimations({ subtree: true });
  for (const animation of animations) animation.pause();
  const timer = setInterval(() => {
    for (const animation of animations) animation.currentTime = Number(animation.currentTime) + STEP_MS;
  }, STEP_MS);
  return () => clearInterval(timer);
}
