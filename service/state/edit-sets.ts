// Groups an image with all its edits. The source image is number 0, and each edit gets the next number.
import { createUniqueId } from '@/lib/utils/random-token';
import type { StoredImage } from './images';

interface EditSet {
  readonly id: string;
  /** Numbers of failed and deleted edits aren't reused. */
  lastNumber: number;
}

export class EditSets {
  private readonly byId = new Map<string, EditSet>();
  /** Sets by the client's local id of their source, for sources that were uploaded temporarily. */
  private readonly byLocalId = new Map<string, EditSet>();

  get(id: string): EditSet | undefined {
    return this.byId.get(id);
  }

  /** Returns the set that contains the source, or creates one. */
  findOrCreate(source: StoredImage, localId: string | undefined): EditSet {
    const existing = this.byId.get(source.editSetId ?? '') ?? this.byLocalId.get(localId ?? '');
    if (existing) return existing;
    const set: EditSet = { id: `set_${createUniqueId()}`, lastNumber: 0 };
    this.byId.set(set.id, set);
    if (localId !== undefined) this.byLocalId.set(localId, set);
    source.editSetId = set.id;
    source.iterationIdx = 0;
    return set;
  }
}
