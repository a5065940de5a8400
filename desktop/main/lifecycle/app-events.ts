// How the host reacts to events of the system, and to further starts of the application.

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
    ensureDesktopTray(host); // the second start may have come with a desktop session
    const link = commandLine.find(isDesktopDeepLink);
    if (link) handleDesktopDeepLink(host, link);
    else open();
  });
  app.on('all-windows-closed', () => {
    if (host.hasCompletedGracefulQuit || host.hasFailed) return; // the quit or an installer does the rest
    // In a host that was started in the background without a tray, windows for agents may close without ending it.
    if (canKeepRunningInTray(host) || !host.hasOpenedMainWindow) return;
    if (!isDesktopPackaged() || !host.desktopTray) requestGracefulQuit(host);
    else if (app.platform !== 'darwin') app.quit();
  });
  app.on('before-quit', (event) => {
    host.isQuitting = true;
    if (host.isQuittingForUpdateInstall) closeMainWindowForQuit(host); // the user has already agreed
    if (host.isQuittingForUpdateInstall || host.hasCompletedGracefulQuit || host.hasFailed)
      return closeDesktopServices(host);
    event.preventDefault();
    requestGracefulQuit(host);
  });
  app.on('will-quit', () => {
    clearGracefulQuitFallbackTimer(host);
    closeDesktopServices(host); // needed when a second signal cuts the quit short
  });
  app.on('resume', () => host.aiJobWebSocket?.handleResume());
  // No installer may start while the system goes down.
  app.on('session-end', () => host.updateService?.deferForSystemShutdown());
}
