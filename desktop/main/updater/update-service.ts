// Keeps the installed application current. There is no installer to update yet, so updates are off.
import type { CompatibilityStatus, UpdateInstallResult, UpdateStatus } from '@/desktop/shared/updates';
import type { ShellWindow } from '@/desktop/shell/types';
import { getAppVersion, isDesktopPackaged } from '../configuration';
import type { CompatibilityHooks } from '../remote-api/remote-api-proxy';
import type { DesktopStore } from '../store/desktop-store';

const compatibility: CompatibilityStatus = { minimumVersion: null, required: false, checkedAt: null, error: false };

export class DesktopUpdateService {
  readonly compatibility: CompatibilityHooks = {
    beforeRequest: async () => null,
    observeResponse: () => {},
  };
  readonly #createdAt = Date.now();

  // biome-ignore lint/complexity/noUselessConstructor: callers hand over what installing updates will need
  constructor(
    _getMainWindow: () => ShellWindow | null,
    _store: DesktopStore,
    _prepareForInstallQuit: () => void = () => {},
    _cancelInstallQuit: () => void = () => {},
    _waitForInstallQuit: () => Promise<void> = async () => {},
  ) {}

  init(): void {}

  startAutomaticChecks(): void {}

  stopAutomaticChecks(): void {}

  /** No installer may start any more. */
  deferForSystemShutdown(): void {}

  getStatus(): UpdateStatus {
    return {
      compatibility,
      phase: 'disabled',
      currentVersion: getAppVersion(),
      availableVersion: null,
      releaseName: null,
      releaseDate: null,
      releaseNotes: null,
      progress: null,
      error: isDesktopPackaged()
        ? 'Desktop update feed is not configured.'
        : 'Desktop updates are available in packaged builds.',
      feedUrl: null,
      autoDownload: false,
      isPackaged: isDesktopPackaged(),
      canCheck: false,
      canDownload: false,
      canInstall: false,
      lastCheckedAt: null,
      lastInstallResult: null,
      updatedAt: this.#createdAt,
    };
  }

  /** The outcome of the previous run's install; handed out once. */
  consumeInstallResult(): UpdateInstallResult | null {
    return null;
  }

  async checkForUpdates(): Promise<UpdateStatus> {
    return this.getStatus();
  }

  async downloadUpdate(): Promise<UpdateStatus> {
    return this.getStatus();
  }

  /** False: nothing will be installed, and the caller goes on. */
  installUpdate(_restart = true): boolean {
    return false;
  }
}
