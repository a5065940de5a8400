// From the process's first moments to running services. Static imports in this file delay the window, so everything
// that the window doesn't need is loaded by `import()` while its engine starts.
import type { Shell } from '@/desktop/shell/types';
import { DesktopExportWorker } from '../export-worker';
import { DesktopRendererServer } from '../local-protocol/renderer-server';
import { unpatchedConsole } from '../logging/unpatched-console';
import type { CreateLocalMcpServer } from '../mcp/local-mcp-server';
import { RendererToolBridge } from '../renderer-tool-bridge';
import { shouldStartWithMainWindow } from '../settings';
import { releaseReserveIfFull } from '../store/disk-reserve';
import { findInstallation } from '../updater/installation';
import { openAboutWindow } from './about';
import { registerAppEvents } from './app-events';
import { createDesktopMenu } from './application-menu';
import { chooseVersion, registerLinks } from './choose-version';
import { endFailedStart } from './failed-start';
import { endHostWithMessage, quitDesktopApp } from './graceful-quit';
import { createDesktopHost, type DesktopHost, getMainWindow, isEnding } from './host';
import { reportProgress } from './new-version';
import { startServiceSupervisor } from './service-supervisor';
import { contactSupport } from './support';
import { ensureDesktopTray } from './tray/ensure-tray';
import { ensureMainWindow, ensureMcpRendererWindow, openMainWindow } from './windows/main-window';
import { rendererToolCallEnded, rendererToolCallStarted } from './windows/tool-calls';

/** Resolves when the services are starting or, in a second process, when the first has taken over. */
export async function startHost(shell: Shell): Promise<void> {
  try {
    await start(shell);
  } catch (error) {
    await endFailedStart(shell, error);
  }
}

async function start(shell: Shell): Promise<void> {
  const { app } = shell;
  ignoreOutputErrors();
  let host: DesktopHost | null = null;
  process.on('uncaughtException', (error) => endAfterException(shell, host, error));
  const installation = findInstallation();
  installation?.keepRunningVersion();
  registerLinks(app, installation);
  releaseReserveIfFull(app.folder('userData'));
  const version = await chooseVersion(shell, installation);
  if (!version) return app.quit();
  host = createHost(shell, async (options) => (await import('../mcp/server')).createLocalMcpServer(options));
  Object.assign(host, version);
  reportProgress(host);
  registerAppEvents(host);
  // Closed last because an update's installer and late responses of the service still write to the store.
  process.once('exit', () => host?.store?.close());
  await app.whenReady();
  createMenu(host);
  ensureDesktopTray(host);
  startServiceSupervisor(host);
  startServices(host).catch((error: unknown) => endHostWithMessage(host, error));
}

/** The window's engine takes longer to start than all services, so it is started before they are even loaded. */
export async function startServices(host: DesktopHost): Promise<void> {
  if (shouldStartWithMainWindow()) ensureMainWindow(host);
  const { bootstrap } = await import('./bootstrap');
  await bootstrap(host);
}

export function createHost(shell: Shell, createMcpServer: CreateLocalMcpServer | null): DesktopHost {
  const host: DesktopHost = createDesktopHost({
    shell,
    rendererServer: new DesktopRendererServer(),
    rendererTools: new RendererToolBridge(() => ensureMcpRendererWindow(host), {
      onToolActivityStart: () => rendererToolCallStarted(host),
      onToolActivityEnd: () => rendererToolCallEnded(host),
    }),
    exportWorker: new DesktopExportWorker(shell, () => host.currentRendererUrl),
    createMcpServer,
  });
  return host;
}

/** Ignores errors of the output, for example after its terminal was closed. Each line would otherwise throw. */
function ignoreOutputErrors(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
}

/** Ends later than Node would: the engine must still store what pages have written, and the user must be told why. */
function endAfterException(shell: Shell, host: DesktopHost | null, error: unknown): void {
  if (!host) endFailedStart(shell, error);
  else if (!isEnding(host)) endHostWithMessage(host, error);
  else {
    unpatchedConsole.error(error); // already in the log
    if (!host.hasFailed) shell.app.exit(1); // otherwise the user is still reading why
  }
}

const createMenu = (host: DesktopHost): void =>
  createDesktopMenu(host.shell, {
    openMainWindow: () => openMainWindow(host),
    openAboutWindow: () => openAboutWindow(host),
    getMainWindow: () => getMainWindow(host),
    quit: () => quitDesktopApp(host),
    openSupport: () => contactSupport(host),
  });
