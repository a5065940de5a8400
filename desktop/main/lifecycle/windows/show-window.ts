import type { ShellWindow } from '@/desktop/shell/types';
import type { DesktopHost } from '../host';
import { cancelHiddenMainWindowCleanup } from './hidden-window';
import { waitForRendererTools } from './tool-calls';

export async function showMainWindow(host: DesktopHost, window: ShellWindow): Promise<void> {
  markOpenedByUser(host);
  if (host.isMainWindowUnseen) await waitForRendererTools(host);
  if (host.isQuitting || window.isDestroyed) return;
  markOpenedByUser(host);
  window.setSkipTaskbar(false);
  if (window.isMinimized) window.restore();
  const shown = window.show();
  window.focus();
  host.desktopTray?.refreshMenu();
  await shown; // messages sent earlier would be lost if the page has to reload
}

function markOpenedByUser(host: DesktopHost): void {
  cancelHiddenMainWindowCleanup(host);
  host.canCleanupHiddenMainWindow = false;
  host.isMainWindowOpenedByUser = true;
}
