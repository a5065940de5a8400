/**
 * Images are edited as strips of a few rows. A sample of a strip has every nth pixel in both directions, enough to show
 * the image at a small size. Each strip is sampled when it is created, because reading all pixels of a large image at
 * once would block the page for too long.
 */
type Strip = Uint8ClampedArray<ArrayBuffer>;
type Pixels = Uint32Array<ArrayBuffer>;

/** The step of the cached samples. Coarser samples are derived from them. */
const CACHED_STEP = 4;
const cachedSamples = new WeakMap<Strip, Pixels>();

/** `step` is a power of two. */
export function sampleStrip(strip: Strip, width: number, step: number): ImageData {
  if (step === 1) return new ImageData(strip, width);
  const pixels = new Uint32Array(strip.buffer, strip.byteOffset, strip.length / 4);
  const sample =
    step < CACHED_STEP
      ? downsample(pixels, width, step)
      : downsample(cacheSample(strip, width), Math.ceil(width / CACHED_STEP), step / CACHED_STEP);
  return new ImageData(new Uint8ClampedArray(sample.buffer), Math.ceil(width / step));
}

export function cacheSample(strip: Strip, width: number): Pixels {
  const cached = cachedSamples.get(strip);
  if (cached) return cached;
  const sample = downsample(new Uint32Array(strip.buffer, strip.byteOffset, strip.length / 4), width, CACHED_STEP);
  cachedSamples.set(strip, sample);
  return sample;
}

function downsample(pixels: Pixels, width: number, step: number): Pixels {
  if (step === 1) return pixels;
  const columns = Math.ceil(width / step);
  const sample = new Uint32Array(columns * Math.ceil(pixels.length / width / step));
  let index = 0;
  for (let row = 0; row < pixels.length; row += step * width) {
    for (let x = 0; x < width; x += step) sample[index++] = pixels[row + x] ?? 0;
  }
  return sample;
}
