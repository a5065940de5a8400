// Prepares the host for an update installer that ends it, and undoes that when the installation is cancelled.

import { destroyDesktopTray } from './graceful-quit';
import type { DesktopHost } from './host';
import { ensureDesktopTray } from './tray/ensure-tray';
import { cancelHiddenMainWindowCleanup } from './windows/hidden-window';

export function prepareForUpdateInstallQuit(host: DesktopHost): void {
  host.isQuitting = true;
  host.isQuittingForUpdateInstall = true;
  cancelHiddenMainWindowCleanup(host);
  destroyDesktopTray(host);
}

export function cancelUpdateInstallQuit(host: DesktopHost): void {
  if (!host.isQuittingForUpdateInstall) return;
  host.isQuittingForUpdateInstall = false;
  host.isQuitting = false;
  ensureDesktopTray(host);
}
