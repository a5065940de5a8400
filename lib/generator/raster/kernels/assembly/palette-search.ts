// Finds the nearest colour in a palette, comparing four colours at a time.

export const MAX_PALETTE = 256;

/** The palette as points, and below it the same points by coordinate, padded to groups of four. */
const colors = new StaticArray<f32>(MAX_PALETTE * 4);
const red = new StaticArray<f32>(MAX_PALETTE);
const green = new StaticArray<f32>(MAX_PALETTE);
const blue = new StaticArray<f32>(MAX_PALETTE);
const alpha = new StaticArray<f32>(MAX_PALETTE);
/** For each colour, the squared distance within which no other colour can be nearer. */
const margins = new StaticArray<f32>(MAX_PALETTE);

export let paletteSize = 0;
/** The squared distance of the colour found last. */
export let distance: f32 = 0;

export function getPaletteColor(color: i32): v128 {
  return v128.load(changetype<usize>(colors) + ((<usize>color) << 4));
}

export function setPaletteColor(color: i32, point: v128): void {
  v128.store(changetype<usize>(colors) + ((<usize>color) << 4), point);
}

/** Prepares the colours for the search. Must be called after they have been set. */
export function preparePalette(size: i32): void {
  paletteSize = size;
  for (let color = 0; color < ((size + 3) & ~3); color++) {
    const point = color < size ? getPaletteColor(color) : f32x4.splat(1e6);
    red[color] = f32x4.extract_lane(point, 0);
    green[color] = f32x4.extract_lane(point, 1);
    blue[color] = f32x4.extract_lane(point, 2);
    alpha[color] = f32x4.extract_lane(point, 3);
  }
  for (let color = 0; color < size; color++) {
    const point = getPaletteColor(color);
    let nearest: f32 = f32.MAX_VALUE;
    for (let other = 0; other < size; other++) {
      if (other !== color) nearest = min(nearest, measure(point, getPaletteColor(other)));
    }
    margins[color] = nearest / 4;
  }
}

/** Returns the nearest colour's index. A good guess, such as the previous pixel's colour, avoids the search. */
export function findNearest(point: v128, guess: i32): i32 {
  distance = measure(point, getPaletteColor(guess));
  if (distance <= margins[guess]) return guess;

  const x = f32x4.splat(f32x4.extract_lane(point, 0));
  const y = f32x4.splat(f32x4.extract_lane(point, 1));
  const z = f32x4.splat(f32x4.extract_lane(point, 2));
  const w = f32x4.splat(f32x4.extract_lane(point, 3));
  let best = f32x4.splat(f32.MAX_VALUE);
  let found = i32x4.splat(0);
  let numbers = i32x4(0, 1, 2, 3);
  for (let offset: usize = 0, end = (<usize>paletteSize) << 2; offset < end; offset += 16) {
    const dx = f32x4.sub(x, v128.load(changetype<usize>(red) + offset));
    const dy = f32x4.sub(y, v128.load(changetype<usize>(green) + offset));
    const dz = f32x4.sub(z, v128.load(changetype<usize>(blue) + offset));
    const dw = f32x4.sub(w, v128.load(changetype<usize>(alpha) + offset));
    const near = f32x4.add(f32x4.mul(dx, dx), f32x4.mul(dy, dy));
    const far = f32x4.add(near, f32x4.add(f32x4.mul(dz, dz), f32x4.mul(dw, dw)));
    const nearer = f32x4.lt(far, best);
    best = v128.bitselect(far, best, nearer);
    found = v128.bitselect(numbers, found, nearer);
    numbers = i32x4.add(numbers, i32x4.splat(4));
  }
  return pickNearest(best, found);
}

function pickNearest(best: v128, found: v128): i32 {
  let color = i32x4.extract_lane(found, 0);
  distance = f32x4.extract_lane(best, 0);
  if (f32x4.extract_lane(best, 1) < distance) {
    color = i32x4.extract_lane(found, 1);
    distance = f32x4.extract_lane(best, 1);
  }
  if (f32x4.extract_lane(best, 2) < distance) {
    color = i32x4.extract_lane(found, 2);
    distance = f32x4.extract_lane(best, 2);
  }
  if (f32x4.extract_lane(best, 3) < distance) {
    color = i32x4.extract_lane(found, 3);
    distance = f32x4.extract_lane(best, 3);
  }
  return color;
}

function measure(first: v128, second: v128): f32 {
  const apart = f32x4.sub(first, second);
  const squares = f32x4.mul(apart, apart);
  const pairs = f32x4.add(squares, v128.shuffle<f32>(squares, squares, 2, 3, 0, 1));
  return f32x4.extract_lane(pairs, 0) + f32x4.extract_lane(pairs, 1);
}
