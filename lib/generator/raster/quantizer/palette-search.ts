// Finds the nearest colour of a palette. With a guess that is nearly right, such as the colour of the pixel before,
// only that colour's neighbours need a look.

/** Distances are kept in whole steps above the eight bits of the colour's number, so that they sort as numbers. */
const STEPS = 4096;

export class PaletteSearch {
  /** The squared distance of the colour found last. */
  distance = 0;
  private readonly points: Float32Array;
  private readonly size: number;
  /** For each colour all colours by distance, made when first needed. */
  private readonly neighbours: (Uint32Array | undefined)[] = [];

  constructor(points: Float32Array) {
    this.points = points;
    this.size = points.length / 4;
  }

  find(x: number, y: number, z: number, w: number, guess: number): number {
    const neighbours = this.neighbours[guess] ?? this.sortNeighbours(guess);
    let found = guess;
    let best = this.measure(x, y, z, w, guess);
    const reach = Math.sqrt(best);
    // A colour this far from the guess is farther from the point than the best one.
    let border = 2 * reach * STEPS;
    for (let index = 0; index < neighbours.length; index++) {
      const neighbour = neighbours[index] ?? 0;
      if (neighbour >>> 8 > border) break;
      const distance = this.measure(x, y, z, w, neighbour & 255);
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
      const distance = Math.floor(Math.sqrt(this.measure(x, y, z, w, other)) * STEPS);
      neighbours[other] = (distance << 8) | other;
    }
    this.neighbours[color] = neighbours.sort();
    return neighbours;
  }

  private measure(x: number, y: number, z: number, w: number, color: number): number {
    const at = color * 4;
    const dx = x - (this.points[at] ?? 0);
    const dy = y - (this.points[at + 1] ?? 0);
    const dz = z - (this.points[at + 2] ?? 0);
    const dw = w - (this.points[at + 3] ?? 0);
    return dx * dx + dy * dy + dz * dz + dw * dw;
  }
}
