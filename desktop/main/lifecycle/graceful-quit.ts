// The only way to quit: pending requests get a moment, services are closed, and a downloaded update is installed.
import { clearLocalMcpStateSync } from '../local-mcp-state';
import { GRACEFUL_QUIT_FALLBACK_MS } from '../settings';
import { endFailedStart } from './failed-start';
import { type DesktopHost, getMainWindow, isEnding } from './host';
import { cancelLocalMcpRestart } from './local-mcp';
import { confirmLeavingWork } from './unsaved-work';
import { cancelHiddenMainWindowCleanup } from './windows/hidden-window';

/** For quits by the user, who is asked about unsaved work first. */
export async function quitDesktopApp(host: DesktopHost): Promise<void> {
  if (await confirmLeavingWork(host)) await requestGracefulQuit(host);
}

/** Ends a host that can't continue, after the user has read why. */
export async function endHostWithMessage(host: DesktopHost, error: unknown): Promise<void> {
  if (isEnding(host) || host.hasFailed) return; // one message is enough, and a wanted quit needs none
  host.hasFailed = true;
  host.isQuitting = true;
  closeMainWindowForQuit(host);
  closeDesktopServices(host);
  await endFailedStart(host.shell, error, host.hasShownPage);
}

export async function requestGracefulQuit(host: DesktopHost): Promise<void> {
  const { app } = host.shell;
  if (host.hasCompletedGracefulQuit) return app.quit();
  if (host.isGracefulQuitInProgress) return;
  host.isQuitting = true;
  host.isGracefulQuitInProgress = true;
  app.stopAcceptingInstances();
  if (host.successTimer) host.installation?.resetStartCount(); // this version has worked, if only briefly
  cancelHiddenMainWindowCleanup(host);
  host.gracefulQuitFallbackTimer ??= setTimeout(() => forceExit(host), GRACEFUL_QUIT_FALLBACK_MS);
  closeMainWindowForQuit(host);
  destroyDesktopTray(host);
  await finishRunningWork(host);
  host.hasCompletedGracefulQuit = true;
  host.isGracefulQuitInProgress = false;
  closeMainWindowForQuit(host); // another window may have opened in the meantime
  closeDesktopServices(host);
  clearGracefulQuitFallbackTimer(host);
  const isInstalling = host.updateService?.installUpdate(false) ?? false; // the installer then ends the host
  if (!isInstalling) app.quit();
}

/** Waits for pending requests to the service and for file writes. Failures don't stop the host from ending. */
export async function finishRunningWork(host: DesktopHost): Promise<void> {
  await Promise.allSettled([
    host.remoteApi?.waitForPendingRemoteTasks(),
    // Each write gets the full time limit because there may be many files or a slow disk.
    host.nativeFiles?.waitForRunningWrites(() => host.gracefulQuitFallbackTimer?.refresh()),
  ]);
}

function forceExit(host: DesktopHost): void {
  console.warn('[Desktop] Graceful quit timed out; forcing app exit.');
  host.gracefulQuitFallbackTimer = null;
  closeMainWindowForQuit(host);
  closeDesktopServices(host);
  host.shell.app.exit(0);
}

export function clearGracefulQuitFallbackTimer(host: DesktopHost): void {
  if (host.gracefulQuitFallbackTimer) clearTimeout(host.gracefulQuitFallbackTimer);
  host.gracefulQuitFallbackTimer = null;
}

/** Takes effect only once. A service that fails to close doesn't stop the others from closing. */
export function closeDesktopServices(host: DesktopHost): void {
  if (host.hasClosedDesktopServices) return;
  host.hasClosedDesktopServices = true;
  const steps = [
    () => host.stopServiceSupervisor?.(),
    () => cancelLocalMcpRestart(host),
    () => cancelHiddenMainWindowCleanup(host),
    () => host.remoteApi?.stopAuthMaintenance(),
    () => host.updateService?.stopAutomaticChecks(),
    () => clearLocalMcpStateSync(host.localMcpStateUserDataPath),
    () => host.aiJobWebSocket?.close(),
    () => host.mcpServer?.close(),
    () => host.rendererServer.close(),
    () => host.exportWorker.close(),
    () => destroyDesktopTray(host),
  ];
  for (const close of steps) {
    try {
      close();
    } catch (error) {
      console.error('[Desktop] Failed to close a service:', error);
    }
  }
}

/** Closes the window without a question, and without hiding it in the tray. */
export const closeMainWindowForQuit = (host: DesktopHost): void => getMainWindow(host)?.destroy();

export function destroyDesktopTray(host: DesktopHost): void {
  host.desktopTray?.destroy();
  host.desktopTray = null;
}
