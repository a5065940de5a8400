/** Errors of the page's own databases. Callers continue without storage, and can tell the user the reason. */

import { usePageStorageStore } from '@/stores/page-storage';

/** The browser has no storage, as in some private windows, or fails to open it. */
export class StorageUnavailableError extends Error {
  override readonly name = 'StorageUnavailableError';

  constructor(cause?: unknown) {
    super('IndexedDB is not available in this environment', { cause });
  }
}

/** Whether the disk or the page's storage quota is full. */
export const isStorageFull = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'QuotaExceededError';

/** For callers that continue without storage: if it is full, a notice tells the user. */
export function reportIfStorageFull(error: unknown): void {
  if (isStorageFull(error)) usePageStorageStore.setState({ isFull: true });
}

/** In some browsers, even reading the property throws. */
export function hasIndexedDb(): boolean {
  try {
    return Boolean(globalThis.indexedDB);
  } catch {
    return false;
  }
}
