// Chooses the colours of a palette: the counted colours are split where they differ most, then each palette colour
// moves to the middle of the colours that are nearest to it.
import type { ColorCounts } from './color-counts';
import { PaletteSearch } from './palette-search';

export interface PaletteSettings {
  readonly maxColors: number;
  /** Stop splitting at this mean squared distance: fewer colours make smaller files. */
  readonly targetError: number;
  /** How often the colours are moved after the splitting. */
  readonly rounds: number;
}

export interface Palette {
  /** Four coordinates for each colour. */
  readonly points: Float32Array;
  /** The mean squared distance between the image's colours and the palette's. */
  readonly error: number;
}

/** A range of the ordered colours. */
interface Box {
  readonly start: number;
  readonly end: number;
  readonly mean: readonly number[];
  /** The axis along which the colours differ most. */
  readonly axis: number;
  /** Sum of the squared distances to the mean. */
  readonly error: number;
}

export function choosePalette(counts: ColorCounts, settings: PaletteSettings): Palette {
  const total = counts.weights.reduce((sum, weight) => sum + weight, 0);
  const order = Uint32Array.from({ length: counts.size }, (_, index) => index);
  const boxes = [measureBox(counts, order, 0, counts.size)];
  let error = boxes[0]?.error ?? 0;
  while (boxes.length < settings.maxColors && error > settings.targetError * total) {
    const [widest, at] = findWidest(boxes);
    if (!widest || widest.error === 0) break;
    const middle = splitBox(counts, order, widest);
    const halves = [
      measureBox(counts, order, widest.start, middle),
      measureBox(counts, order, middle, widest.end),
    ] as const;
    boxes.splice(at, 1, ...halves);
    error += halves[0].error + halves[1].error - widest.error;
  }
  // The box of a colour is a good guess of what is nearest to it.
  const nearest = new Uint8Array(counts.size);
  boxes.forEach(({ start, end }, box) => {
    for (const color of order.subarray(start, end)) nearest[color] = box;
  });
  let palette: Palette = { points: Float32Array.from(boxes.flatMap((box) => box.mean)), error: error / total };
  for (let round = 0; round < settings.rounds; round++) palette = moveColors(counts, palette.points, nearest, total);
  return palette;
}

function findWidest(boxes: readonly Box[]): [Box | undefined, number] {
  let at = 0;
  boxes.forEach((box, index) => {
    if (box.error > (boxes[at]?.error ?? 0)) at = index;
  });
  return [boxes[at], at];
}

function measureBox({ points, weights }: ColorCounts, order: Uint32Array, start: number, end: number): Box {
  const sums = [0, 0, 0, 0];
  const squares = [0, 0, 0, 0];
  let total = 0;
  for (let index = start; index < end; index++) {
    const color = order[index] ?? 0;
    const weight = weights[color] ?? 0;
    total += weight;
    for (let axis = 0; axis < 4; axis++) {
      const value = points[color * 4 + axis] ?? 0;
      sums[axis] = (sums[axis] ?? 0) + value * weight;
      squares[axis] = (squares[axis] ?? 0) + value * value * weight;
    }
  }
  const mean = sums.map((sum) => sum / total);
  const errors = squares.map((square, axis) => Math.max(0, square - (sums[axis] ?? 0) * (mean[axis] ?? 0)));
  const axis = errors.indexOf(Math.max(...errors));
  // Rounding leaves a trace of error in boxes of equal colours.
  return { start, end, mean, axis, error: end - start < 2 ? 0 : errors.reduce((sum, error) => sum + error, 0) };
}

/** Puts the colours below the box's mean first and returns where the others begin. */
function splitBox({ points }: ColorCounts, order: Uint32Array, { start, end, axis, mean }: Box): number {
  const border = mean[axis] ?? 0;
  let middle = start;
  for (let index = start; index < end; index++) {
    const color = order[index] ?? 0;
    if ((points[color * 4 + axis] ?? 0) >= border) continue;
    order[index] = order[middle] ?? 0;
    order[middle++] = color;
  }
  // Neither half may be empty.
  return Math.min(end - 1, Math.max(start + 1, middle));
}

/** One round of moving each palette colour to the mean of the colours that are nearest to it. */
function moveColors(
  { points, weights, size }: ColorCounts,
  palette: Float32Array,
  nearest: Uint8Array,
  total: number,
): Palette {
  const search = new PaletteSearch(palette);
  const sums = new Float64Array(palette.length);
  const members = new Float64Array(palette.length / 4);
  let error = 0;
  for (let color = 0; color < size; color++) {
    const weight = weights[color] ?? 0;
    const at = color * 4;
    const [x, y, z, w] = [points[at] ?? 0, points[at + 1] ?? 0, points[at + 2] ?? 0, points[at + 3] ?? 0];
    const found = search.find(x, y, z, w, nearest[color] ?? 0);
    nearest[color] = found;
    error += search.distance * weight;
    members[found] = (members[found] ?? 0) + weight;
    const sum = found * 4;
    sums[sum] = (sums[sum] ?? 0) + x * weight;
    sums[sum + 1] = (sums[sum + 1] ?? 0) + y * weight;
    sums[sum + 2] = (sums[sum + 2] ?? 0) + z * weight;
    sums[sum + 3] = (sums[sum + 3] ?? 0) + w * weight;
  }
  const moved = palette.map((value, index) => {
    const count = members[index >> 2] ?? 0;
    return count > 0 ? (sums[index] ?? 0) / count : value;
  });
  return { points: moved, error: error / total };
}
