import type { PixelImage, Size } from '@/lib/generator/raster/recipes';

/** The maximum alpha of a pixel at this offset from an edge. */
interface Cap {
  readonly x: number;
  readonly y: number;
  readonly alpha: number;
}

/**
 * Fades out the surroundings of the erased area, from `radius` pixels away to its edge, where nothing is left. The
 * image's own border doesn't count as an edge. Returns whether any pixel has changed.
 */
export function softenEdges(image: PixelImage, erased: Uint8Array, radius: number): boolean {
  if (radius <= 0) return false;
  const { data, width, height } = image;
  const caps = listCaps(radius);
  let hasChanged = false;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!erased[y * width + x] || !isEdge(image, erased, x, y)) continue;
      for (const cap of caps) {
        const [targetX, targetY] = [x + cap.x, y + cap.y];
        if (targetX < 0 || targetX >= width || targetY < 0 || targetY >= height) continue;
        const alpha = 4 * (targetY * width + targetX) + 3;
        if ((data[alpha] ?? 0) <= cap.alpha) continue;
        data[alpha] = cap.alpha;
        hasChanged = true;
      }
    }
  }
  return hasChanged;
}

function isEdge({ width, height }: Size, erased: Uint8Array, x: number, y: number): boolean {
  const pixel = y * width + x;
  return (
    (x > 0 && !erased[pixel - 1]) ||
    (x < width - 1 && !erased[pixel + 1]) ||
    (y > 0 && !erased[pixel - width]) ||
    (y < height - 1 && !erased[pixel + width])
  );
}

/** Leaves out offsets at which pixels may stay opaque. */
function listCaps(radius: number): Cap[] {
  const steps = Array.from({ length: 2 * radius + 1 }, (_, step) => step - radius);
  return steps
    .flatMap((y) => steps.map((x) => ({ x, y, alpha: Math.round((255 * Math.hypot(x, y)) / radius) })))
    .filter(({ alpha }) => alpha < 255);
}
