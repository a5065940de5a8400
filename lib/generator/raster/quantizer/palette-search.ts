// Finds the nearest colour of a palette. With a guess that is nearly right, such as the colour of the pixel before,
// only that colour's neighbours need a look.

/** Distances are kept in whole steps above the eight bits of the colour's number, so that they sort as numbers. */
const STEPS = 4096;
/** Sorting a colour's neighbours costs as much as looking at all colours this often. */
const WORTH_SORTING = 24;

export class PaletteSearch {
  /** The squared distance of the colour found last. */
  distance = 0;
  private readonly points: Float32Array;
  private readonly size: number;
  private readonly guesses: Uint8Array;
  /** For each colour the squared distance within which no other can be nearer; -1 until first needed. */
  private readonly margins: Float32Array;
  /** For each colour all colours by distance, once it has been guessed often. */
  private readonly neighbours: (Uint32Array | undefined)[];

  constructor(points: Float32Array) {
    this.points = points;
    this.size = points.length / 4;
    this.guesses = new Uint8Array(this.size);
    this.margins = new Float32Array(this.size).fill(-1);
    this.neighbours = new Array<undefined>(this.size).fill(undefined);
  }

  find(x: number, y: number, z: number, w: number, guess: number): number {
    const distance = measure(this.points, x, y, z, w, guess);
    let margin = this.margins[guess] ?? 0;
    if (margin < 0) margin = this.measureMargin(guess);
    if (distance <= margin) {
      this.distance = distance;
      return guess;
    }
    const neighbours = this.neighbours[guess];
    if (neighbours) return this.findAmong(neighbours, x, y, z, w, guess);
    const guesses = (this.guesses[guess] ?? 0) + 1;
    this.guesses[guess] = guesses;
    if (guesses === WORTH_SORTING) this.neighbours[guess] = this.sortNeighbours(guess);
    return this.findAmongAll(x, y, z, w);
  }

  private measureMargin(color: number): number {
    const at = color * 4;
    const [x = 0, y = 0, z = 0, w = 0] = this.points.subarray(at, at + 4);
    let nearest = Number.POSITIVE_INFINITY;
    for (let other = 0; other < this.size; other++) {
      if (other !== color) nearest = Math.min(nearest, measure(this.points, x, y, z, w, other));
    }
    this.margins[color] = nearest / 4;
    return nearest / 4;
  }

  private findAmongAll(x: number, y: number, z: number, w: number): number {
    let found = 0;
    let best = Number.POSITIVE_INFINITY;
    for (let color = 0; color < this.size; color++) {
      const distance = measure(this.points, x, y, z, w, color);
      if (distance >= best) continue;
      best = distance;
      found = color;
    }
    this.distance = best;
    return found;
  }

  private findAmong(neighbours: Uint32Array, x: number, y: number, z: number, w: number, guess: number): number {
    let found = guess;
    let best = measure(this.points, x, y, z, w, guess);
    const reach = Math.sqrt(best);
    // A colour this far from the guess is farther from the point than the best one.
    let border = 2 * reach * STEPS;
    for (let index = 1; index < neighbours.length; index++) {
      const neighbour = neighbours[index] ?? 0;
      if (neighbour >>> 8 > border) break;
      const distance = measure(this.points, x, y, z, w, neighbour & 255);
      if (distance >= best) continue;
      best = distance;
      found = neighbour & 255;
      border = (reach + Math.sqrt(best)) * STEPS;
    }
    this.distance = best;
    return found;
  }

  private sortNeighbours(color: number): Uint32Array {
    const at = color * 4;
    const [x = 0, y = 0, z = 0, w = 0] = this.points.subarray(at, at + 4);
    const neighbours = new Uint32Array(this.size);
    for (let other = 0; other < this.size; other++) {
      const distance = Math.floor(Math.sqrt(measure(this.points, x, y, z, w, other)) * STEPS);
      neighbours[other] = (distance << 8) | other;
    }
    return neighbours.sort();
  }
}

function measure(points: Float32Array, x: number, y: number, z: number, w: number, color: number): number {
  const at = color * 4;
  const dx = x - (points[at] ?? 0);
  const dy = y - (points[at + 1] ?? 0);
  const dz = z - (points[at + 2] ?? 0);
  const dw = w - (points[at + 3] ?? 0);
  return dx * dx + dy * dy + dz * dz + dw * dw;
}
