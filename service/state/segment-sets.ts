// Images that were split into layers.
import type { StoredImage } from './images';
import type { Job } from './jobs';

export interface SegmentLayer {
  readonly layerIdx: number;
  readonly image: StoredImage;
  displayOrder: number;
  isDeleted: boolean;
}

export interface SegmentSet {
  readonly id: string;
  /** The id by which the client refers to the source image. */
  readonly sourceId: string;
  readonly numLayers: number;
  readonly job: Job;
  layers: readonly SegmentLayer[];
}

export class SegmentSets {
  private readonly sets: SegmentSet[] = [];

  add(set: SegmentSet): void {
    this.sets.push(set);
  }

  get(id: string): SegmentSet | undefined {
    return this.sets.find((set) => set.id === id);
  }

  /** The newest finished set, or else the newest one. */
  findBySource(sourceId: string): SegmentSet | undefined {
    const found = this.sets.filter((set) => set.sourceId === sourceId);
    return found.findLast(({ layers }) => layers.length > 0) ?? found.at(-1);
  }
}
