import type { PixelImage } from '@/lib/generator/raster/recipes';

/** The minimum squared distance between two colours that form an edge. */
const MIN_CONTRAST = 1000;

/**
 * Smooth edges have pixels with intermediate colours. Each gets the nearer of the two colours beside it, because the
 * tracer would assign these pixels to either side arbitrarily, and make circles bumpy.
 */
export function sharpenEdges({ data, width, height }: PixelImage): PixelImage {
  const result = data.slice();
  const neighbours = [4, 4 * width, 4 * (width + 1), 4 * (width - 1)];
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const pixel = 4 * (y * width + x);
      let contrast = MIN_CONTRAST;
      let step = 0;
      for (const neighbour of neighbours) {
        const difference = compare(data, pixel - neighbour, pixel + neighbour);
        if (difference > contrast) [contrast, step] = [difference, neighbour];
      }
      if (step === 0) continue;
      const before = compare(data, pixel, pixel - step);
      const after = compare(data, pixel, pixel + step);
      if (before + after > contrast) continue; // a thin line, or another colour
      const nearer = before < after ? pixel - step : pixel + step;
      for (let channel = 0; channel < 3; channel++) result[pixel + channel] = data[nearer + channel] ?? 0;
    }
  }
  return { data: result, width, height };
}

/** Returns the squared distance between the colours of two pixels, or 0 when either is transparent. */
function compare(data: PixelImage['data'], a: number, b: number): number {
  if ((data[a + 3] ?? 0) < 128 || (data[b + 3] ?? 0) < 128) return 0;
  const red = (data[a] ?? 0) - (data[b] ?? 0);
  const green = (data[a + 1] ?? 0) - (data[b + 1] ?? 0);
  const blue = (data[a + 2] ?? 0) - (data[b + 2] ?? 0);
  return red * red + green * green + blue * blue;
}
