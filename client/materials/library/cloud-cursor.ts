import { type CreationOrder, sortByCreation } from '@/lib/materials/library-merge';
import { materialTimeMs } from '@/lib/materials/material-time';
import type { MaterialsTab } from '@/stores/materials';
import type { CloudPage } from './cloud-lists';

/** After a page that failed to come. */
const RETRY_PAUSE_MS = 5000;

/** How far one list of the cloud has been read, in the order in which it is shown. */
export class CloudCursor {
  readonly tab: MaterialsTab;
  readonly search: string | undefined;
  isLoading = false;
  offset = 0;
  /** Null until the first answer. */
  total: number | null = null;
  /** Images are missing between `offset` and a page that was read, however many there are in all. */
  hasGap = false;
  readonly #sortOrder: CreationOrder;
  /** All images up to this time are known. */
  #knownUntil: number | null = null;
  #retryAt = 0;

  constructor(tab: MaterialsTab, sortOrder: CreationOrder, search?: string) {
    this.tab = tab;
    this.search = search;
    this.#sortOrder = sortOrder;
  }

  get hasMore(): boolean {
    return this.total === null || this.offset < this.total;
  }

  /** `time` is that of the last image in view; null when the view is empty. */
  isNextWanted(time: number | null): boolean {
    if (this.isLoading || !this.hasMore || Date.now() < this.#retryAt) return false;
    if (time === null || this.#knownUntil === null) return true;
    return this.#sortOrder === 'desc' ? time <= this.#knownUntil : time >= this.#knownUntil;
  }

  take({ items, length, total }: CloudPage, offset: number): void {
    // When images have gone meanwhile, those behind them have moved up: a page that was asked for before began too late,
    // and is read again from where the list is known.
    const known = this.offset - Math.max(0, (this.total ?? total) - total);
    const isTooLate = offset > Math.max(0, known);
    this.hasGap = isTooLate || (this.hasGap && offset + length <= known);
    // A reload reads the start again.
    this.offset = Math.max(0, known, isTooLate ? 0 : offset + length);
    // An empty page ends the list, whatever the total says.
    this.total = length === 0 && !isTooLate ? this.offset : total;
    const last = sortByCreation(
      items.map(({ item }) => item),
      this.#sortOrder,
    ).at(-1);
    if (last && this.offset === offset + length) this.#knownUntil = materialTimeMs(last.createdAt);
  }

  pauseAfterFailure(): void {
    this.#retryAt = Date.now() + RETRY_PAUSE_MS;
  }
}
