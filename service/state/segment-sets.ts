// Pictures taken apart into layers.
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
  /** As the caller names the picture. */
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

  /** The newest that is done, else the newest. */
  findBySource(sourceId: string): SegmentSet | undefined {
    const found = this.sets.filter((set) => set.sourceId === sourceId);
    return found.findLast(({ layers }) => layers.length > 0) ?? found.at(-1);
  }
}
