/**
 * Samples of a strip: every nth pixel in both directions, enough to show a large image at a small size. Reading all
 * pixels of a large image at once would block the page for too long, so each strip is sampled when it is created.
 */
type Strip = Uint8ClampedArray<ArrayBuffer>;
type Pixels = Uint32Array<ArrayBuffer>;

/** The step of the samples that are kept. Coarser ones are derived from them. */
const KEPT_STEP = 4;
const kept = new WeakMap<Strip, Pixels>();

/** `step` is a power of two. */
export function sampleStrip(strip: Strip, width: number, step: number): ImageData {
  if (step === 1) return new ImageData(strip, width);
  const pixels = new Uint32Array(strip.buffer, strip.byteOffset, strip.length / 4);
  const sample =
    step < KEPT_STEP
      ? thinOut(pixels, width, step)
      : thinOut(keepSample(strip, width), Math.ceil(width / KEPT_STEP), step / KEPT_STEP);
  return new ImageData(new Uint8ClampedArray(sample.buffer), Math.ceil(width / step));
}

export function keepSample(strip: Strip, width: number): Pixels {
  const known = kept.get(strip);
  if (known) return known;
  const sample = thinOut(new Uint32Array(strip.buffer, strip.byteOffset, strip.length / 4), width, KEPT_STEP);
  kept.set(strip, sample);
  return sample;
}

function thinOut(pixels: Pixels, width: number, step: number): Pixels {
  if (step === 1) return pixels;
  const columns = Math.ceil(width / step);
  const sample = new Uint32Array(columns * Math.ceil(pixels.length / width / step));
  let at = 0;
  for (let row = 0; row < pixels.length; row += step * width) {
    for (let x = 0; x < width; x += step) sample[at++] = pixels[row + x] ?? 0;
  }
  return sample;
}
