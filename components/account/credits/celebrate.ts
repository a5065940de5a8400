import confetti from 'canvas-confetti';

const DURATION_MS = 3000;
const INTERVAL_MS = 250;
const TILE = 'M6 0h8q6 0 6 6v8q0 6-6 6H6q-6 0-6-6V6q0-6 6-6z';

const between = (from: number, to: number) => from + Math.random() * (to - from);

/** Makes small app icons rain for three seconds. Returns a function that stops them. */
export function celebrate(): () => void {
  // No worker, because pages may only start scripts of their own origin.
  const throwConfetti = confetti.create(undefined, { useWorker: false, resize: true, disableForReducedMotion: true });
  const style = getComputedStyle(document.documentElement);
  const colors = ['--color-primary', '--color-primary-press', '--color-fg', '--color-fg-muted'].map((name) =>
    style.getPropertyValue(name),
  );
  const shapes = [confetti.shapeFromPath(TILE)];
  const end = Date.now() + DURATION_MS;
  const timer = setInterval(() => {
    const left = end - Date.now();
    if (left <= 0) return clearInterval(timer);
    for (const [from, to] of [
      [0.1, 0.3],
      [0.7, 0.9],
    ] as const) {
      void throwConfetti({
        particleCount: (50 * left) / DURATION_MS,
        startVelocity: 30,
        spread: 360,
        ticks: 60,
        zIndex: 10003,
        origin: { x: between(from, to), y: between(-0.2, 0.8) },
        shapes,
        colors,
        scalar: 0.8,
      });
    }
  }, INTERVAL_MS);
  return () => {
    clearInterval(timer);
    throwConfetti.reset();
  };
}
