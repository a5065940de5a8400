// Keeps track of updates across runs. When the store can't be read or cleaned up, updates continue all the same.
import type { UpdateInstallResult } from '@/desktop/shared/updates';
import { compareDesktopVersions } from '@/lib/desktop/compatibility';
import { isRecord } from '@/lib/utils/records';
import { getAppVersion } from '../configuration';
import { now } from '../storage-helpers';
import type { DesktopStore } from '../store/desktop-store';

export type SettingsStore = Pick<DesktopStore, 'getSetting' | 'setSetting' | 'deleteSetting'>;

/** Stored before the application quits to install an update, so that the next start can tell whether that worked. */
export interface PendingUpdateInstall {
  readonly fromVersion: string;
  readonly targetVersion: string;
  readonly startedAt: number;
}

const PENDING_INSTALL = 'desktop_update_pending_install';
const LAST_CHECKED_AT = 'desktop_update_last_checked_at';

export function readLastCheckedAt(store: SettingsStore): number | null {
  const time = Number(read(store, LAST_CHECKED_AT));
  return Number.isFinite(time) && time > 0 ? time : null;
}

export function storeLastCheckedAt(store: SettingsStore, time: number): void {
  try {
    store.setSetting(LAST_CHECKED_AT, String(time));
  } catch (error) {
    console.warn('[DesktopUpdate] Could not persist last check time', error);
  }
}

/** Throws when the record can't be stored: the next start could not report the outcome of the install. */
export function storePendingInstall(store: SettingsStore, install: PendingUpdateInstall): void {
  store.setSetting(PENDING_INSTALL, JSON.stringify(install));
}

export function deletePendingInstall(store: SettingsStore): void {
  try {
    store.deleteSetting(PENDING_INSTALL);
  } catch (error) {
    console.warn(
      '[DesktopUpdate] Could not clear pending install; next launch will recheck the running version',
      error,
    );
  }
}

export interface InstallTrial {
  /** The install that this start has tried. An instance with another data folder may have begun it. */
  readonly lastInstall?: PendingUpdateInstall | null;
  /** Set while the running version is on trial: the next start may need the record to report a failure. */
  readonly isOnTrial?: boolean;
}

/** Returns the outcome of the install that the previous run began or this start has tried, or null without one. */
export function consumePendingInstallResult(
  store: SettingsStore,
  { lastInstall = null, isOnTrial = false }: InstallTrial = {},
): UpdateInstallResult | null {
  const pending = lastInstall ?? parsePendingInstall(read(store, PENDING_INSTALL));
  if (!pending) return null;
  if (!isOnTrial) deletePendingInstall(store);
  const { fromVersion, targetVersion, startedAt } = pending;
  const toVersion = getAppVersion();
  if ((compareDesktopVersions(toVersion, targetVersion) ?? -1) >= 0) {
    console.info(`[DesktopUpdate] Update installed successfully: ${fromVersion} -> ${toVersion}`);
    return { status: 'succeeded', fromVersion, toVersion, completedAt: now() };
  }
  console.warn(`[DesktopUpdate] Pending update did not complete: ${fromVersion} -> ${targetVersion}`);
  return { status: 'failed', fromVersion, targetVersion, startedAt, checkedAt: now() };
}

function read(store: SettingsStore, key: string): string | null {
  try {
    return store.getSetting(key);
  } catch (error) {
    console.warn('[DesktopUpdate] Could not read update state', error);
    return null;
  }
}

function parsePendingInstall(text: string | null): PendingUpdateInstall | null {
  try {
    const install: unknown = JSON.parse(text ?? 'null');
    if (!isRecord(install)) return null;
    const { fromVersion, targetVersion, startedAt } = install;
    if (typeof fromVersion !== 'string' || typeof targetVersion !== 'string') return null;
    if (typeof startedAt !== 'number' || !Number.isFinite(startedAt)) return null;
    return { fromVersion, targetVersion, startedAt };
  } catch {
    return null;
  }
}
