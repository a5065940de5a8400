/** How the card of the cloud sync presents the sync's progress. */

import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import type { UiDictionary } from '@/i18n';

type SyncTexts = UiDictionary['userSettings']['desktopSync'];

export function describeSyncStatus({ phase, reason }: DesktopSyncProgress, { status }: SyncTexts): string {
  if (phase === 'blocked') return reason === 'signed_out' ? status.signInRequired : status.unavailable;
  if (phase === 'error') return reason || status.error;
  return status[phase];
}

/** Failed items count as done. */
export function getSyncPercent({ materials, history }: DesktopSyncProgress): number {
  const total = materials.total + history.total;
  if (total === 0) return 0;
  const done = [materials, history].reduce((sum, { synced, failed, skipped }) => sum + synced + failed + skipped, 0);
  return Math.min(Math.round((done / total) * 100), 100);
}

export const isSyncRunning = ({ phase }: DesktopSyncProgress): boolean => phase === 'checking' || phase === 'syncing';

export const hasSyncFailures = ({ materials, history }: DesktopSyncProgress): boolean =>
  materials.failed + history.failed > 0;
