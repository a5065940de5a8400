/** The progress of the cloud sync, as it is stored and shown. */
import type { DesktopSyncProgress, SyncCounts, SyncPhase } from '@/desktop/shared/sync';

export interface SyncEligibility {
  readonly canSync: boolean;
  readonly reason: 'eligible' | 'signed_out';
}

export interface DesktopSyncEvent {
  readonly type: 'state' | 'complete' | 'error';
  readonly state: DesktopSyncProgress;
  readonly eligibility?: SyncEligibility;
  /** The message. Set only for the type "error". */
  readonly error?: string;
}

export type SyncCollection = 'materials' | 'history';

export type ItemOutcome = 'synced' | 'failed' | 'skipped';

const NO_COUNTS: SyncCounts = { total: 0, synced: 0, failed: 0, skipped: 0, cursor: 0 };

export function createSyncProgress(phase: SyncPhase): DesktopSyncProgress {
  const now = Date.now();
  return {
    phase,
    reason: null,
    startedAt: phase === 'checking' || phase === 'syncing' ? now : null,
    updatedAt: now,
    completedAt: null,
    materials: NO_COUNTS,
    history: NO_COUNTS,
  };
}

export function changeCounts(
  progress: DesktopSyncProgress,
  collection: SyncCollection,
  changes: Partial<SyncCounts>,
): DesktopSyncProgress {
  return { ...progress, [collection]: { ...progress[collection], ...changes } };
}

export function countItem(
  progress: DesktopSyncProgress,
  collection: SyncCollection,
  outcome: ItemOutcome,
): DesktopSyncProgress {
  return changeCounts(progress, collection, { [outcome]: progress[collection][outcome] + 1 });
}
