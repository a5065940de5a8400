// Pictures that were edited again and again: the source is number 0, each edit has the next number.
import { createUniqueId } from '@/lib/utils/random-token';
import type { StoredImage } from './images';

interface EditSet {
  readonly id: string;
  /** Numbers of failed and deleted edits aren't used again. */
  lastNumber: number;
}

export class EditSets {
  private readonly byId = new Map<string, EditSet>();
  /** Sets of sources that the service knows only by the id that it was told. */
  private readonly byForeignId = new Map<string, EditSet>();

  get(id: string): EditSet | undefined {
    return this.byId.get(id);
  }

  /** The set that a source is in already, or a new one that begins with it. */
  findOrCreate(source: StoredImage, foreignId: string | undefined): EditSet {
    const known = this.byId.get(source.editSetId ?? '') ?? this.byForeignId.get(foreignId ?? '');
    if (known) return known;
    const set: EditSet = { id: `set_${createUniqueId()}`, lastNumber: 0 };
    this.byId.set(set.id, set);
    if (foreignId !== undefined) this.byForeignId.set(foreignId, set);
    source.editSetId = set.id;
    source.iterationIdx = 0;
    return set;
  }
}
