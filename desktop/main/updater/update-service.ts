// Keeps the installed application up to date: checks for updates automatically, downloads them, and installs them when
// the user restarts or quits. Pages see the progress in a single status.
import { setTimeout as delay } from 'node:timers/promises';
import type { UpdateInstallResult, UpdateStatus } from '@/desktop/shared/updates';
import type { ShellApp, ShellWindow, Unsubscribe } from '@/desktop/shell/types';
import { compareDesktopVersions } from '@/lib/desktop/compatibility';
import { sendToPage } from '../bridge-handlers';
import { DesktopCompatibilityService } from '../compatibility/compatibility-service';
import { getAppVersion, getDesktopUpdateFeedUrl, shouldAutoDownloadDesktopUpdates } from '../configuration';
import { waitForNetwork } from '../network';
import { now } from '../storage-helpers';
import {
  consumePendingInstallResult,
  deletePendingInstall,
  type PendingUpdateInstall,
  readLastCheckedAt,
  type SettingsStore,
  storeLastCheckedAt,
  storePendingInstall,
} from './install-record';
import type { Installation } from './installation';
import { progressToStatus, toReleaseFields } from './status-patches';
import { getPrereleaseChannel, UpdateClient, type UpdateListener } from './update-client';

export const AUTOMATIC_START_DELAY_MS = 15_000;
export const AUTOMATIC_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000;
export const AUTOMATIC_RETRY_MIN_MS = 5 * 60 * 1000;
export const AUTOMATIC_RETRY_MAX_MS = 30 * 60 * 1000;
/** Gives the page time to show what is happening. */
export const INSTALL_RESTART_DELAY_MS = 800;

export interface DesktopUpdateServiceOptions {
  readonly app: Pick<ShellApp, 'on' | 'quit'>;
  readonly store: SettingsStore;
  readonly getMainWindow: () => ShellWindow | null;
  /** Null for a copy that doesn't update itself. */
  readonly installation: Installation | null;
  /** The install that this start has tried. */
  readonly lastInstall?: PendingUpdateInstall | null;
  /** Called before anything is closed. Resolves to false when the user wants to keep working. */
  readonly confirmLeavingWork?: () => Promise<boolean>;
  readonly waitForInstallQuit?: () => Promise<void>;
  readonly prepareForInstallQuit?: () => void;
  readonly cancelInstallQuit?: () => void;
}

interface InstallAttempt {
  /** Set when the install is part of a quit. The application then ends even if the install fails. */
  readonly isFromQuit: boolean;
}

const WORKING_PHASES: ReadonlySet<UpdateStatus['phase']> = new Set(['checking', 'downloading', 'installing']);
const NOTHING_ALLOWED = { canCheck: false, canDownload: false, canInstall: false };

export class DesktopUpdateService {
  readonly compatibility: DesktopCompatibilityService;
  readonly #options: DesktopUpdateServiceOptions;
  readonly #client: UpdateClient | null;
  #status: UpdateStatus;
  #runningCheck: Promise<UpdateStatus> | null = null;
  #install: InstallAttempt | null = null;
  #automaticTimer: NodeJS.Timeout | undefined;
  #stopListeningToResume: Unsubscribe | null = null;
  #retryDelay = AUTOMATIC_RETRY_MIN_MS;
  #isDisposed = false;
  #isSystemShuttingDown = false;

  constructor(options: DesktopUpdateServiceOptions) {
    const { store, installation, lastInstall } = options;
    const feedUrl = getDesktopUpdateFeedUrl();
    const autoDownload = shouldAutoDownloadDesktopUpdates();
    this.#options = options;
    this.compatibility = new DesktopCompatibilityService(store, () =>
      this.#update({ compatibility: this.compatibility.getStatus() }),
    );
    this.#client = this.#createClient(feedUrl, autoDownload);
    const isEnabled = this.#client !== null;
    this.#status = {
      compatibility: this.compatibility.getStatus(),
      phase: isEnabled ? 'idle' : 'disabled',
      currentVersion: getAppVersion(),
      availableVersion: null,
      releaseName: null,
      releaseDate: null,
      releaseNotes: null,
      progress: null,
      error: isEnabled ? null : describeWhyDisabled(installation !== null),
      feedUrl,
      autoDownload,
      isPackaged: installation !== null,
      canCheck: isEnabled,
      canDownload: false,
      canInstall: false,
      lastCheckedAt: readLastCheckedAt(store),
      lastInstallResult: consumePendingInstallResult(store, {
        lastInstall,
        isOnTrial: installation?.isOnTrial(),
      }),
      updatedAt: now(),
    };
  }

  getStatus(): UpdateStatus {
    return this.#status;
  }

  /** Returns the outcome of the previous run's install once, and then null. */
  consumeInstallResult(): UpdateInstallResult | null {
    const { lastInstallResult } = this.#status;
    if (lastInstallResult) this.#update({ lastInstallResult: null });
    return lastInstallResult;
  }

  // ---------------------------------------------------------------- checks and downloads

  /** Resolves after the check and any automatic download. Never rejects. */
  checkForUpdates(): Promise<UpdateStatus> {
    this.#runningCheck ??= this.#performCheck().finally(() => {
      this.#runningCheck = null;
    });
    return this.#runningCheck;
  }

  async #performCheck(): Promise<UpdateStatus> {
    await waitForNetwork();
    await this.compatibility.refresh();
    const { phase, canInstall, availableVersion } = this.#status;
    // A downloaded version that has failed to start may have a newer successor by now.
    const hasFailed = availableVersion !== null && this.#options.installation?.hasFailed(availableVersion);
    const isReady = phase === 'downloaded' && canInstall && !hasFailed;
    if (!this.#client || this.#isDisposed || WORKING_PHASES.has(phase) || isReady) return this.#status;
    const lastCheckedAt = now();
    storeLastCheckedAt(this.#options.store, lastCheckedAt);
    try {
      const { download } = await this.#client.check();
      await download;
    } catch {
      this.#update({ lastCheckedAt }); // the listener has reported the error
    }
    return this.#status;
  }

  /** Never rejects. */
  async downloadUpdate(): Promise<UpdateStatus> {
    if (!this.#client || !this.#status.canDownload) return this.#status;
    this.#update({ phase: 'downloading', error: null, ...NOTHING_ALLOWED });
    await this.#client.download().catch(() => {}); // the listener has reported the error
    return this.#status;
  }

  // ---------------------------------------------------------------- installing

  /** Returns false when nothing will be installed. Without `restart`, the install is the last step of a quit. */
  installUpdate(restart = true): boolean {
    const { phase, canInstall, currentVersion, availableVersion } = this.#status;
    if (this.#isSystemShuttingDown || this.#install || phase !== 'downloaded' || !canInstall) return false;
    const targetVersion = availableVersion ?? currentVersion;
    // A version that has failed to start is only tried again when the user requests it.
    if (!restart && this.#options.installation?.hasFailed(targetVersion)) return false;
    try {
      storePendingInstall(this.#options.store, { fromVersion: currentVersion, targetVersion, startedAt: now() });
    } catch (error) {
      this.#update({ error: getErrorMessage(error) });
      return false;
    }
    console.info(`[DesktopUpdate] Installing update ${currentVersion} -> ${targetVersion}`);
    const attempt = { isFromQuit: !restart };
    this.#install = attempt;
    this.#update({ phase: 'installing', progress: null, error: null, lastInstallResult: null, ...NOTHING_ALLOWED });
    this.#runInstall(attempt).catch((error: unknown) => {
      if (this.#install === attempt) this.#handleUpdateError(error);
    });
    return true;
  }

  async #runInstall(attempt: InstallAttempt): Promise<void> {
    const { confirmLeavingWork, waitForInstallQuit, prepareForInstallQuit } = this.#options;
    if (!attempt.isFromQuit && (await confirmLeavingWork?.()) === false) return this.#stay(attempt);
    await delay(INSTALL_RESTART_DELAY_MS);
    if (!this.#canContinue(attempt)) return;
    await waitForInstallQuit?.();
    if (!this.#canContinue(attempt)) return;
    prepareForInstallQuit?.();
    await this.#client?.quitAndInstall(!attempt.isFromQuit);
  }

  #stay(attempt: InstallAttempt): void {
    if (this.#install !== attempt) return;
    this.#cancelInstall();
    this.#update({ phase: 'downloaded', canInstall: true });
  }

  /** Checks again because the service may have raised its minimum version, or the system may be shutting down. */
  #canContinue(attempt: InstallAttempt): boolean {
    if (this.#install !== attempt) return false;
    if (this.#isInstallTargetAllowed(this.#status)) return true;
    this.#cancelInstall();
    const error = 'A newer Desktop update is required. Check for updates again.';
    this.#update({ phase: 'downloaded', canCheck: true, canInstall: false, error });
    if (attempt.isFromQuit) this.#options.app.quit();
    return false;
  }

  #cancelInstall(): void {
    this.#install = null;
    deletePendingInstall(this.#options.store);
    this.#options.cancelInstallQuit?.();
  }

  // ---------------------------------------------------------------- automatic checks

  startAutomaticChecks(): void {
    if (this.#isDisposed || this.#stopListeningToResume) return;
    this.#stopListeningToResume = this.#options.app.on('resume', () => this.#scheduleCheck(AUTOMATIC_START_DELAY_MS));
    this.#scheduleCheck(AUTOMATIC_START_DELAY_MS);
  }

  stopAutomaticChecks(): void {
    this.#isDisposed = true;
    clearTimeout(this.#automaticTimer);
    this.#stopListeningToResume?.();
  }

  /** Prevents installs from starting while the system shuts down. */
  deferForSystemShutdown(): void {
    this.#isSystemShuttingDown = true;
    this.stopAutomaticChecks();
  }

  #scheduleCheck(delayMs: number): void {
    if (this.#isDisposed) return;
    clearTimeout(this.#automaticTimer);
    this.#automaticTimer = setTimeout(() => this.#checkAutomatically(), delayMs).unref();
  }

  /** Also runs when updates are disabled: the service's minimum version applies to every copy. */
  async #checkAutomatically(): Promise<void> {
    const { phase, compatibility } = await this.checkForUpdates();
    if (phase === 'error' || compatibility.error) {
      this.#scheduleCheck(this.#retryDelay);
      this.#retryDelay = Math.min(this.#retryDelay * 2, AUTOMATIC_RETRY_MAX_MS);
    } else {
      this.#scheduleCheck(AUTOMATIC_CHECK_INTERVAL_MS);
      this.#retryDelay = AUTOMATIC_RETRY_MIN_MS;
    }
  }

  // ---------------------------------------------------------------- status

  #createClient(feedUrl: string | null, autoDownload: boolean): UpdateClient | null {
    const { app, installation } = this.#options;
    if (!installation || !feedUrl) return null;
    const channel = getPrereleaseChannel(getAppVersion());
    return new UpdateClient({ app, installation, feedUrl, channel, autoDownload }, this.#createListener(autoDownload));
  }

  #createListener(autoDownload: boolean): UpdateListener {
    const idle = { progress: null, error: null, ...NOTHING_ALLOWED };
    return {
      checking: () => {
        console.info('[DesktopUpdate] Checking for updates');
        this.#update({ phase: 'checking', ...idle, lastCheckedAt: now() });
      },
      available: (release) => {
        console.info(`[DesktopUpdate] Update available: ${release.version}`);
        const phase = autoDownload ? 'downloading' : 'available';
        this.#update({ phase, ...toReleaseFields(release), ...idle, canDownload: !autoDownload });
      },
      notAvailable: (release) => {
        console.info(`[DesktopUpdate] No update available; latest is ${release.version}`);
        const fields = { ...toReleaseFields(release), availableVersion: null };
        this.#update({ phase: 'not-available', ...fields, ...idle, canCheck: true });
      },
      progress: (progress) => this.#update({ phase: 'downloading', ...idle, progress: progressToStatus(progress) }),
      downloaded: (release) => {
        console.info(`[DesktopUpdate] Update downloaded: ${release.version}`);
        this.#update({ phase: 'downloaded', ...toReleaseFields(release), ...idle, canInstall: true });
      },
      failed: (error) => this.#handleUpdateError(error),
    };
  }

  #handleUpdateError(error: unknown): void {
    console.warn('[DesktopUpdate] Update error:', error);
    const { phase, availableVersion } = this.#status;
    const canDownload = availableVersion !== null && (phase === 'available' || phase === 'downloading');
    const isFromQuit = this.#install?.isFromQuit ?? false;
    if (this.#install) this.#cancelInstall();
    const message = getErrorMessage(error);
    this.#update({ phase: 'error', error: message, progress: null, canCheck: true, canDownload, canInstall: false });
    if (isFromQuit) this.#options.app.quit();
  }

  #update(patch: Partial<UpdateStatus>): void {
    const status = { ...this.#status, ...patch, updatedAt: now() };
    const isAllowed = this.#isInstallTargetAllowed(status);
    if (patch.compatibility && status.phase === 'downloaded') status.canInstall = isAllowed;
    if (patch.compatibility && status.phase === 'available') status.canDownload = isAllowed;
    if (status.availableVersion !== null && !isAllowed) {
      status.canInstall = false;
      status.canDownload = false;
      status.canCheck ||= !WORKING_PHASES.has(status.phase);
    }
    this.#status = status;
    const page = this.#options.getMainWindow()?.page;
    if (page && !page.isDestroyed) sendToPage(page, 'desktop:updates:status-updated', status);
  }

  /** The new version must be newer than the running one, and new enough for the service. */
  #isInstallTargetAllowed({ availableVersion, currentVersion, compatibility }: UpdateStatus): boolean {
    if (this.#isSystemShuttingDown || compareDesktopVersions(availableVersion, currentVersion) !== 1) return false;
    return (
      !compatibility.required || (compareDesktopVersions(availableVersion, compatibility.minimumVersion) ?? -1) >= 0
    );
  }
}

const describeWhyDisabled = (isPackaged: boolean): string =>
  isPackaged ? 'Desktop update feed is not configured.' : 'Desktop updates are available in packaged builds.';

function getErrorMessage(error: unknown): string {
  if (error instanceof Error) return error.message;
  return error ? String(error) : 'Desktop update failed';
}
