// Helpers for benchmarks that run in a page.

/** Frames per second while `change` runs once for each frame. */
export async function runFrames(change: (frame: number) => void): Promise<number> {
  const start = performance.now();
  let frames = 0;
  while (performance.now() - start < 2000) {
    change(frames++);
    await nextFrame();
  }
  return (frames / (performance.now() - start)) * 1000;
}

export async function waitFor(isDone: () => boolean): Promise<void> {
  while (!isDone()) await nextFrame();
}

export function nextFrame(): Promise<unknown> {
  return new Promise((resolve) => requestAnimationFrame(resolve));
}

export function pause(milliseconds: number): Promise<unknown> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** An image with as much detail as a generated one. */
export async function paintImage(side: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side);
  const context = canvas.getContext('2d');
  for (let spot = 0; context && spot < 4000; spot++) {
    context.fillStyle = `hsl(${spot * 7} 80% 50% / 0.4)`;
    context.beginPath();
    context.arc((spot * 9301) % side, (spot * 49_297) % side, side / 30, 0, 7);
    context.fill();
  }
  return canvas.convertToBlob();
}
