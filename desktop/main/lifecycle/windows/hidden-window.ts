// A main window that nobody sees: it waits in the tray, and makes way when it isn't needed for long.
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
  // Without a tray there would be no way back to the window.
  return isNeeded || !host.desktopTray || window?.isVisible ? null : window;
}

async function reclaimHiddenMainWindow(host: DesktopHost): Promise<void> {
  const window = findUnusedWindow(host);
  // The user's unsaved work counts more than the memory.
  const isHeld = host.isMainWindowOpenedByUser && (await window?.page.hasLeaveGuard()) !== false;
  // Someone may have used the window while its page was asked.
  if (host.hiddenMainWindowCleanupTimer) return;
  if (!window || isHeld || findUnusedWindow(host) !== window) return scheduleHiddenMainWindowCleanup(host);
  console.info('[Desktop] Reclaiming hidden main window after idle timeout.');
  window.destroy();
}
