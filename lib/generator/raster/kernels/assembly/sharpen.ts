// An unsharp mask: amplifies how much each pixel's brightness differs from its blurred surroundings, and keeps its hue.
// The surroundings are weighted by alpha because transparent pixels have no colour.

const MAX_RADIUS = 3;
const kernel = new StaticArray<f32>(MAX_RADIUS * 2 + 1);

/** The number of bytes that `sharpen` needs at `work`. */
export function measureSharpen(size: i32): i32 {
  return size * size * 16;
}

/** `amount` in percent, blur `radius` in pixels, `threshold` as the smallest difference to amplify, in levels. */
export function sharpen(pixels: usize, size: i32, amount: f32, radius: f32, threshold: f32, work: usize): void {
  const length = <usize>(size * size);
  // Two floats per pixel: the brightness premultiplied by alpha, and the alpha.
  const light = work;
  const half = light + length * 8;
  for (let pixel: usize = 0; pixel < length; pixel++) {
    const color = load<u32>(pixels + (pixel << 2));
    const alpha = <f32>(color >> 24) / 255;
    store<f32>(light + (pixel << 3), <f32>getBrightness(color) * alpha);
    store<f32>(light + (pixel << 3), alpha, 4);
  }
  prepareKernel(radius);
  blur(light, half, size, 1, size);
  blur(half, light, size, size, 1);
  for (let pixel: usize = 0; pixel < length; pixel++) {
    const before = <f32>getBrightness(load<u32>(pixels + (pixel << 2)));
    if (before === 0) continue;
    const difference = before - load<f32>(light + (pixel << 3)) / load<f32>(light + (pixel << 3), 4);
    if (Mathf.abs(difference) < threshold) continue;
    const factor = max<f32>(0, min<f32>(255, before + (difference * amount) / 100)) / before;
    for (let channel: usize = 0; channel < 3; channel++) {
      const address = pixels + (pixel << 2) + channel;
      store<u8>(address, <u8>(<f32>load<u8>(address) * factor + 0.5));
    }
  }
}

function getBrightness(color: u32): u32 {
  return max(color & 255, max((color >> 8) & 255, (color >> 16) & 255));
}

function prepareKernel(radius: f32): void {
  let total: f32 = 0;
  for (let distance = -MAX_RADIUS; distance <= MAX_RADIUS; distance++) {
    const weight = Mathf.exp(-(<f32>(distance * distance)) / (2 * radius * radius));
    kernel[distance + MAX_RADIUS] = weight;
    total += weight;
  }
  for (let index = 0; index <= MAX_RADIUS * 2; index++) kernel[index] /= total;
}

/** Blurs pairs of values in one direction, with `step` between the pairs of a line and `nextLine` between lines. */
function blur(source: usize, target: usize, size: i32, step: i32, nextLine: i32): void {
  for (let line = 0; line < size; line++) {
    for (let x = 0; x < size; x++) {
      let light: f32 = 0;
      let alpha: f32 = 0;
      for (let distance = -MAX_RADIUS; distance <= MAX_RADIUS; distance++) {
        const address = source + ((<usize>(line * nextLine + max(0, min(size - 1, x + distance)) * step)) << 3);
        light += load<f32>(address) * kernel[distance + MAX_RADIUS];
        alpha += load<f32>(address, 4) * kernel[distance + MAX_RADIUS];
      }
      const address = target + ((<usize>(line * nextLine + x * step)) << 3);
      store<f32>(address, light);
      store<f32>(address, alpha, 4);
    }
  }
}
