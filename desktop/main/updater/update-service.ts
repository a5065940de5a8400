// Keeps the installed application current. There is no installer to update yet, so updates are off.
import type { UpdateInstallResult, UpdateStatus } from '@/desktop/shared/updates';
import type { ShellWindow } from '@/desktop/shell/types';
import { sendToPage } from '../bridge-handlers';
import { DesktopCompatibilityService } from '../compatibility/compatibility-service';
import { getAppVersion, isDesktopPackaged } from '../configuration';
import type { DesktopStore } from '../store/desktop-store';

export class DesktopUpdateService {
  readonly compatibility: DesktopCompatibilityService;
  #updatedAt = Date.now();

  constructor(
    getMainWindow: () => ShellWindow | null,
    store: DesktopStore,
    _prepareForInstallQuit: () => void = () => {},
    _cancelInstallQuit: () => void = () => {},
    _waitForInstallQuit: () => Promise<void> = async () => {},
  ) {
    this.compatibility = new DesktopCompatibilityService(store, () => {
      this.#updatedAt = Date.now();
      const page = getMainWindow()?.page;
      if (page && !page.isDestroyed) sendToPage(page, 'desktop:updates:status-updated', this.getStatus());
    });
  }

  init(): void {}

  startAutomaticChecks(): void {}

  stopAutomaticChecks(): void {}

  /** No installer may start any more. */
  deferForSystemShutdown(): void {}

  getStatus(): UpdateStatus {
    return {
      compatibility: this.compatibility.getStatus(),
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
      updatedAt: this.#updatedAt,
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
