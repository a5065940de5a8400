import type { PixelImage } from '@/lib/generator/raster/recipes';

export interface RegionRules {
  /** The maximum difference between the colours of a region and its first pixel, summed over all channels. */
  readonly difference: number;
  /** The number of low bits that the tracer ignores in each channel. */
  readonly droppedBits: number;
}

/**
 * Divides gradients into bands of a single colour. Neighbouring pixels of a gradient are so similar that the tracer
 * would make it one shape, in the first colour that it finds. Each region grows from its first pixel and gets its mean
 * colour. Transparent pixels belong to no region.
 */
export function flattenRegions(image: PixelImage, rules: RegionRules): PixelImage {
  const { data, width, height } = image;
  const result = data.slice();
  const regions = new RegionFinder(image, rules);
  for (let first = 0; first < width * height; first++) {
    const region = regions.take(first);
    if (region.length < 2) continue;
    const color = measureMeanColor(data, region);
    for (const pixel of region) result.set(color, 4 * pixel);
  }
  return { data: result, width, height };
}

/** Assigns each pixel to one region at most. */
class RegionFinder {
  private readonly isTaken: Uint8Array;
  /** The current region: pixels whose neighbours have been visited, followed by those whose neighbours haven't. */
  private readonly pixels: Uint32Array;
  private count = 0;

  constructor(
    private readonly image: PixelImage,
    private readonly rules: RegionRules,
  ) {
    this.isTaken = new Uint8Array(image.width * image.height);
    this.pixels = new Uint32Array(image.width * image.height);
  }

  /** Returns the region that begins with the pixel. Empty if the pixel is transparent or belongs to another region. */
  take(first: number): Uint32Array {
    const { width, height } = this.image;
    this.count = 0;
    this.addIfSimilar(first, first, first);
    for (let next = 0; next < this.count; next++) {
      const pixel = this.pixels[next] ?? 0;
      const x = pixel % width;
      if (x > 0) this.addIfSimilar(pixel - 1, pixel, first);
      if (x < width - 1) this.addIfSimilar(pixel + 1, pixel, first);
      if (pixel >= width) this.addIfSimilar(pixel - width, pixel, first);
      if (pixel < width * (height - 1)) this.addIfSimilar(pixel + width, pixel, first);
    }
    return this.pixels.subarray(0, this.count);
  }

  private addIfSimilar(pixel: number, neighbour: number, first: number): void {
    if (this.isTaken[pixel] || (this.image.data[4 * pixel + 3] ?? 0) < 128) return;
    if (!this.isSimilar(4 * pixel, 4 * neighbour, 4 * first)) return;
    this.isTaken[pixel] = 1;
    this.pixels[this.count++] = pixel;
  }

  private isSimilar(pixel: number, neighbour: number, first: number): boolean {
    const { data } = this.image;
    const { difference, droppedBits } = this.rules;
    let total = 0;
    let isMergedByTracer = true;
    for (let channel = 0; channel < 3; channel++) {
      const value = data[pixel + channel] ?? 0;
      const distance = Math.abs(value - (data[first + channel] ?? 0));
      total += distance;
      // The tracer merges colours that are one step apart, so that narrower bands would become one shape again.
      const step = Math.abs((value >> droppedBits) - ((data[neighbour + channel] ?? 0) >> droppedBits));
      if (step > 1 || distance > (2 << droppedBits) + 1) isMergedByTracer = false;
    }
    return total <= difference || isMergedByTracer;
  }
}

function measureMeanColor(data: PixelImage['data'], pixels: Uint32Array): readonly number[] {
  let [red, green, blue] = [0, 0, 0];
  for (const pixel of pixels) {
    red += data[4 * pixel] ?? 0;
    green += data[4 * pixel + 1] ?? 0;
    blue += data[4 * pixel + 2] ?? 0;
  }
  return [red, green, blue].map((sum) => Math.round(sum / pixels.length));
}
