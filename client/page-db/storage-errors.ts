/** Why the page's own databases refuse: whoever calls them goes on without a memory, and can say which of these it is. */

import { usePageStorageStore } from '@/stores/page-storage';

/** There is no storage at all, as in some private windows, or the browser doesn't open it. */
export class StorageUnavailableError extends Error {
  override readonly name = 'StorageUnavailableError';

  constructor(cause?: unknown) {
    super('IndexedDB is not available in this environment', { cause });
  }
}

/** The disk, or what the browser allows this page, is full. */
export const isStorageFull = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'QuotaExceededError';

/** For those who go on without a memory: that it is full is told to the user, once. */
export function noteUnkept(error: unknown): void {
  if (isStorageFull(error)) usePageStorageStore.setState({ isFull: true });
}

/** Some browsers refuse even to be asked whether they have it. */
export function hasObjectDatabase(): boolean {
  try {
    return Boolean(globalThis.indexedDB);
  } catch {
    return false;
  }
}
