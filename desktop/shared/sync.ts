/** Pending work for the cloud, and the progress of the sync. */
import type { JsonData } from './data';
import type { StorageNamespace } from './status';

/**
 * A change to send to the cloud, or a note about a download or upload. `material-delete` and `history-delete` jobs are
 * kept for good, so that the cloud copy isn't imported again.
 */
export interface DesktopSyncJob {
  readonly id: string;
  readonly namespace: StorageNamespace;
  readonly kind: string;
  readonly remoteId: string | null;
  /** `failed` jobs are tried again, `completed` ones are done. */
  readonly status: string;
  readonly payload: JsonData;
  readonly attempts: number;
  readonly createdAt: number;
  readonly updatedAt: number;
}

/** The kind of job that marks a deleted icon set. Sheets that arrive later are refused, and deleted in the cloud. */
export const DELETED_ICON_SET = 'iconset-delete';

export interface DesktopSyncJobRequest {
  readonly kind: string;
  readonly remoteId?: string | null;
  readonly status?: string;
  /** `{}` when the job needs no data. */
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
  /** The owner whose sync wrote the record. */
  readonly expectedNamespace?: StorageNamespace;
}

/** The sync error of an image that can't be drawn, and is therefore never uploaded. */
export const UNDRAWABLE = 'This image can’t be drawn';
