// What the store remembers of updates across runs. The bookkeeping never stands in an update's way.
import type { UpdateInstallResult } from '@/desktop/shared/updates';
import { compareDesktopVersions } from '@/lib/desktop/compatibility';
import { isRecord } from '@/lib/utils/records';
import { getAppVersion } from '../configuration';
import { now } from '../storage-helpers';
import type { DesktopStore } from '../store/desktop-store';

export type SettingsStore = Pick<DesktopStore, 'getSetting' | 'setSetting' | 'deleteSetting'>;

/** Written before the application ends to install; the next start finds out whether it worked. */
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

/** Throws when it can't be stored: nobody would learn how the install went. */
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
  /** The install that this start has tried. Another data folder's application may have begun it. */
  readonly lastInstall?: PendingUpdateInstall | null;
  /** The running version has yet to show that it works. Until then, the next start may have to tell of it. */
  readonly isOnTrial?: boolean;
}

/** How the install ended that the previous run began, or that this start has tried; null when there was none. */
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
