/** Cloud work that is still to be done, and how far the sync has come. */
import type { JsonData } from './data';
import type { StorageNamespace } from './status';

/**
 * One piece of work for the cloud. A `material-delete` or `history-delete` job stays for good:
 * it keeps the cloud copy from coming back.
 */
export interface DesktopSyncJob {
  readonly id: string;
  readonly namespace: StorageNamespace;
  readonly kind: string;
  readonly remoteId: string | null;
  /** `failed` waits for a retry, `completed` is done. */
  readonly status: string;
  readonly payload: JsonData;
  readonly attempts: number;
  readonly createdAt: number;
  readonly updatedAt: number;
}

/** Kind of the mark that a deleted icon set leaves: its sheets that come later are refused, and deleted in the cloud. */
export const DELETED_ICON_SET = 'iconset-delete';

export interface DesktopSyncJobRequest {
  readonly kind: string;
  readonly remoteId?: string | null;
  readonly status?: string;
  /** `{}` when there is nothing to say. */
  readonly payload: JsonData;
  readonly expectedNamespace?: StorageNamespace;
}

/** Conditions under which a job is deleted. */
export interface DesktopSyncJobDeleteOptions {
  readonly expectedNamespace?: StorageNamespace;
  /** Deletes only if the stored payload has the same JSON text, key order included. */
  readonly expectedPayload?: JsonData;
}

export type SyncPhase = 'idle' | 'checking' | 'syncing' | 'paused' | 'complete' | 'blocked' | 'error';

export interface SyncCounts {
  readonly total: number;
  readonly synced: number;
  readonly failed: number;
  readonly skipped: number;
  /** Offset of the next cloud record to read. */
  readonly cursor: number;
}

export interface DesktopSyncProgress {
  readonly phase: SyncPhase;
  readonly reason: string | null;
  readonly startedAt: number | null;
  readonly updatedAt: number;
  readonly completedAt: number | null;
  readonly materials: SyncCounts;
  readonly history: SyncCounts;
  /** The owner whose run wrote the record. */
  readonly expectedNamespace?: StorageNamespace;
}

/** Why an image stays on this device. */
export const UNDRAWABLE = 'This image can’t be drawn';
