import { expect, test } from 'vitest';
import type { DesktopSyncProgress, SyncCounts } from '@/desktop/shared/sync';
import { en } from '@/i18n/dictionaries/en';
import { describeSyncStatus, getSyncPercent, hasSyncFailures } from './sync-status-rules';

const counts = (given: Partial<SyncCounts> = {}): SyncCounts => ({
  total: 0,
  synced: 0,
  failed: 0,
  skipped: 0,
  cursor: 0,
  ...given,
});
const progress = (given: Partial<DesktopSyncProgress> = {}): DesktopSyncProgress => ({
  phase: 'idle',
  reason: null,
  startedAt: null,
  updatedAt: 0,
  completedAt: null,
  materials: counts(),
  history: counts(),
  ...given,
});

test.each([
  [{ phase: 'idle' }, 'Fetch cloud data to this device'],
  [{ phase: 'syncing' }, 'Downloading cloud data'],
  [{ phase: 'blocked', reason: 'signed_out' }, 'Sign in required'],
  [{ phase: 'blocked', reason: 'other' }, 'Sync unavailable'],
  [{ phase: 'error', reason: 'Desktop account changed during sync' }, 'Desktop account changed during sync'],
  [{ phase: 'error', reason: '' }, 'Sync failed'],
] as const)('the progress %j is described as “%s”', (given, text) =>
  expect(describeSyncStatus(progress(given), en.userSettings.desktopSync)).toBe(text),
);

test('failed items count as done', () => {
  expect(getSyncPercent(progress())).toBe(0);
  const some = progress({
    materials: counts({ total: 10, synced: 3, failed: 1 }),
    history: counts({ total: 10, synced: 5 }),
  });
  expect([getSyncPercent(some), hasSyncFailures(some)]).toEqual([45, true]);
  expect(getSyncPercent(progress({ history: counts({ total: 2, synced: 2, skipped: 1 }) }))).toBe(100);
});
