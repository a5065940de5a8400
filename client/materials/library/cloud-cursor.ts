import { type CreationOrder, sortByCreation } from '@/lib/materials/library-merge';
import { materialTimeMs } from '@/lib/materials/material-time';
import type { MaterialsTab } from '@/stores/materials';
import type { CloudPage } from './cloud-lists';

const RETRY_PAUSE_MS = 5000;

/** Tracks how far one of the cloud's lists has been loaded, in the order in which it is shown. */
export class CloudCursor {
  readonly tab: MaterialsTab;
  readonly search: string | undefined;
  isLoading = false;
  offset = 0;
  /** Null until the first response. */
  total: number | null = null;
  /** Set when images between `offset` and a loaded page are missing, even if the total suggests otherwise. */
  hasGap = false;
  readonly #sortOrder: CreationOrder;
  /** The creation time up to which all images are loaded. */
  #loadedUntil: number | null = null;
  #retryAt = 0;

  constructor(tab: MaterialsTab, sortOrder: CreationOrder, search?: string) {
    this.tab = tab;
    this.search = search;
    this.#sortOrder = sortOrder;
  }

  get hasMore(): boolean {
    return this.total === null || this.offset < this.total;
  }

  /** `time` is the creation time of the last image in view, or null when the view is empty. */
  isNextWanted(time: number | null): boolean {
    if (this.isLoading || !this.hasMore || Date.now() < this.#retryAt) return false;
    if (time === null || this.#loadedUntil === null) return true;
    return this.#sortOrder === 'desc' ? time <= this.#loadedUntil : time >= this.#loadedUntil;
  }

  addPage({ items, length, total }: CloudPage, offset: number): void {
    // Deleted images make later ones move up. A page that was requested before that starts too late, and is loaded
    // again from the last known position.
    const known = this.offset - Math.max(0, (this.total ?? total) - total);
    const isTooLate = offset > Math.max(0, known);
    this.hasGap = isTooLate || (this.hasGap && offset + length <= known);
    // A reload fetches the first page again, which must not move the offset back.
    this.offset = Math.max(0, known, isTooLate ? 0 : offset + length);
    // An empty page ends the list, whatever the total says.
    this.total = length === 0 && !isTooLate ? this.offset : total;
    const last = sortByCreation(
      items.map(({ item }) => item),
      this.#sortOrder,
    ).at(-1);
    if (last && this.offset === offset + length) this.#loadedUntil = materialTimeMs(last.createdAt);
  }

  pauseAfterFailure(): void {
    this.#retryAt = Date.now() + RETRY_PAUSE_MS;
  }
}
