// The unsharp mask: what differs from its blurred surroundings is made to differ more. Only the brightness changes.

const MAX_RADIUS = 3;
const kernel = new StaticArray<f32>(MAX_RADIUS * 2 + 1);

/** How much memory `sharpen` needs at `work`. */
export function measureSharpen(size: i32): i32 {
  return size * size * 12;
}

/** `amount` is a percentage, `radius` the blur's in pixels, `threshold` the least difference in levels. */
export function sharpen(pixels: usize, size: i32, amount: f32, radius: f32, threshold: f32, work: usize): void {
  const length = <usize>(size * size);
  const brightness = work;
  const half = brightness + length * 4;
  const blurred = half + length * 4;
  for (let at: usize = 0; at < length; at++) {
    const color = load<u32>(pixels + (at << 2));
    const brightest = max(color & 255, max((color >> 8) & 255, (color >> 16) & 255));
    store<f32>(brightness + (at << 2), <f32>brightest);
  }
  prepareKernel(radius);
  blur(brightness, half, size, 1, size);
  blur(half, blurred, size, size, 1);
  for (let at: usize = 0; at < length; at++) {
    const before = load<f32>(brightness + (at << 2));
    const difference = before - load<f32>(blurred + (at << 2));
    if (before === 0 || Mathf.abs(difference) < threshold) continue;
    const factor = max<f32>(0, min<f32>(255, before + (difference * amount) / 100)) / before;
    for (let channel: usize = 0; channel < 3; channel++) {
      const place = pixels + (at << 2) + channel;
      store<u8>(place, <u8>(<f32>load<u8>(place) * factor + 0.5));
    }
  }
}

function prepareKernel(radius: f32): void {
  let total: f32 = 0;
  for (let at = -MAX_RADIUS; at <= MAX_RADIUS; at++) {
    const weight = Mathf.exp(-(<f32>(at * at)) / (2 * radius * radius));
    kernel[at + MAX_RADIUS] = weight;
    total += weight;
  }
  for (let at = 0; at <= MAX_RADIUS * 2; at++) kernel[at] /= total;
}

/** Blurs along one direction: `step` leads to the next value of a line, `nextLine` to the next line. */
function blur(source: usize, target: usize, size: i32, step: i32, nextLine: i32): void {
  for (let line = 0; line < size; line++) {
    for (let x = 0; x < size; x++) {
      let sum: f32 = 0;
      for (let at = -MAX_RADIUS; at <= MAX_RADIUS; at++) {
        const place = line * nextLine + max(0, min(size - 1, x + at)) * step;
        sum += load<f32>(source + ((<usize>place) << 2)) * kernel[at + MAX_RADIUS];
      }
      store<f32>(target + ((<usize>(line * nextLine + x * step)) << 2), sum);
    }
  }
}
