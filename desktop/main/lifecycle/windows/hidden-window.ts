// Hides the main window to the tray, and destroys it to free memory once it has been idle for a while.
import type { ShellWindow } from '@/desktop/shell/types';
import { canUseTrayPersistence, HIDDEN_MAIN_WINDOW_IDLE_MS } from '../../settings';
import { type DesktopHost, getMainWindow } from '../host';

export const canKeepRunningInTray = (host: DesktopHost): boolean =>
  host.desktopTray !== null && !host.isQuitting && canUseTrayPersistence();

export function hideWindowToTray(host: DesktopHost, window: ShellWindow): void {
  host.canCleanupHiddenMainWindow = true;
  window.setSkipTaskbar(true);
  window.hide();
  host.desktopTray?.refreshMenu();
  scheduleHiddenMainWindowCleanup(host);
}

export function cancelHiddenMainWindowCleanup(host: DesktopHost): void {
  if (host.hiddenMainWindowCleanupTimer) clearTimeout(host.hiddenMainWindowCleanupTimer);
  host.hiddenMainWindowCleanupTimer = null;
}

export function scheduleHiddenMainWindowCleanup(host: DesktopHost): void {
  cancelHiddenMainWindowCleanup(host);
  if (!findUnusedWindow(host)) return;
  host.hiddenMainWindowCleanupTimer = setTimeout(() => {
    host.hiddenMainWindowCleanupTimer = null;
    reclaimHiddenMainWindow(host);
  }, HIDDEN_MAIN_WINDOW_IDLE_MS).unref();
}

function findUnusedWindow(host: DesktopHost): ShellWindow | null {
  const window = getMainWindow(host);
  const isNeeded = host.isQuitting || host.activeRendererToolCalls > 0 || !host.canCleanupHiddenMainWindow;
  // Without a tray, the user couldn't open the window again.
  return isNeeded || !host.desktopTray || window?.isVisible ? null : window;
}

async function reclaimHiddenMainWindow(host: DesktopHost): Promise<void> {
  const window = findUnusedWindow(host);
  // Unsaved work keeps the window alive, despite the memory it takes.
  const isHeld = host.isMainWindowOpenedByUser && (await window?.page.hasLeaveGuard()) !== false;
  // The window may have been used, and a new clean-up scheduled, while the page was replying.
  if (host.hiddenMainWindowCleanupTimer) return;
  if (!window || isHeld || findUnusedWindow(host) !== window) return scheduleHiddenMainWindowCleanup(host);
  console.info('[Desktop] Reclaiming hidden main window after idle timeout.');
  window.destroy();
}
