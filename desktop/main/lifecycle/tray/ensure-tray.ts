import { isTrayDisabled } from '../../settings';
import { destroyDesktopTray, quitDesktopApp } from '../graceful-quit';
import { type DesktopHost, getMainWindow } from '../host';
import { hideWindowToTray } from '../windows/hidden-window';
import { openMainWindow } from '../windows/main-window';
import { createDesktopTray, type DesktopTray } from './desktop-tray';

/** Keeps at most one tray. Resolves to null where the desktop shows none. */
export async function ensureDesktopTray(host: DesktopHost): Promise<DesktopTray | null> {
  if (isTrayDisabled() || host.desktopTray) return host.desktopTray;
  host.pendingTray ??= makeTray(host).finally(() => {
    host.pendingTray = null;
  });
  return host.pendingTray;
}

async function makeTray(host: DesktopHost): Promise<DesktopTray | null> {
  const tray = await createDesktopTray(host.shell, {
    openMainWindow: () => openMainWindow(host),
    getMainWindow: () => getMainWindow(host),
    hideMainWindow: () => {
      const window = getMainWindow(host);
      if (window) hideWindowToTray(host, window);
    },
    getLocalMcpEndpoint: () => host.localMcpEndpoint,
    getLocalMcpToken: () =>
      host.isStoreReady && host.store ? host.store.getStatus(host.localMcpEndpoint).localMcp.token : null,
    quit: () => quitDesktopApp(host),
    // Without a tray, closing the window ends the host instead of hiding it. The supervisor looks for a new panel.
    onGone: () => {
      if (host.desktopTray === tray) destroyDesktopTray(host);
    },
  });
  if (host.isQuitting) {
    tray?.destroy();
    return null;
  }
  host.desktopTray = tray;
  return tray;
}
