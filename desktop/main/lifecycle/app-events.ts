// What the host does when the system, or another start of the application, wants something of it.

import { isDesktopPackaged } from '../configuration';
import { handleDesktopDeepLink, isDesktopDeepLink } from './deep-links';
import {
  clearGracefulQuitFallbackTimer,
  closeDesktopServices,
  closeMainWindowForQuit,
  requestGracefulQuit,
} from './graceful-quit';
import type { DesktopHost } from './host';
import { ensureDesktopTray } from './tray/ensure-tray';
import { canKeepRunningInTray } from './windows/hidden-window';
import { openMainWindow } from './windows/main-window';

export function registerAppEvents(host: DesktopHost): void {
  const { app } = host.shell;
  const open = () => {
    if (host.isStoreReady) openMainWindow(host);
  };
  app.on('open-link', (url) => handleDesktopDeepLink(host, url));
  app.on('activate', open);
  app.on('second-instance', ({ commandLine }) => {
    ensureDesktopTray(host); // the other start may have brought a desktop along
    const link = commandLine.find(isDesktopDeepLink);
    if (link) handleDesktopDeepLink(host, link);
    else open();
  });
  app.on('all-windows-closed', () => {
    if (host.hasCompletedGracefulQuit || host.hasFailed) return; // the rest is up to it, or to an installer
    // Without a tray, the windows of agents' work come and go in a host that was started in the background.
    if (canKeepRunningInTray(host) || !host.hasOpenedMainWindow) return;
    if (!isDesktopPackaged() || !host.desktopTray) requestGracefulQuit(host);
    else if (app.platform !== 'darwin') app.quit();
  });
  app.on('before-quit', (event) => {
    host.isQuitting = true;
    if (host.isQuittingForUpdateInstall) closeMainWindowForQuit(host); // its user has agreed
    if (host.isQuittingForUpdateInstall || host.hasCompletedGracefulQuit || host.hasFailed)
      return closeDesktopServices(host);
    event.preventDefault();
    requestGracefulQuit(host);
  });
  app.on('will-quit', () => {
    clearGracefulQuitFallbackTimer(host);
    closeDesktopServices(host); // a second signal ends the application in the middle of a quit
  });
  app.on('resume', () => host.aiJobWebSocket?.handleResume());
  // No installer may start while the system goes down.
  app.on('session-end', () => host.updateService?.deferForSystemShutdown());
}
