// From the process's first moments to running services.
import { SilentInstance } from '@/desktop/shell/instance';
import type { Shell, ShellApp } from '@/desktop/shell/types';
import { DESKTOP_APP_NAME, isDesktopPackaged } from '../configuration';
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
import { DESKTOP_LINK_SCHEME } from './deep-links';
import { endFailedStart } from './failed-start';
import { endHostWithMessage, quitDesktopApp } from './graceful-quit';
import { createDesktopHost, type DesktopHost, getMainWindow } from './host';
import { startServiceSupervisor } from './service-supervisor';
import { contactSupport } from './support';
import { ensureDesktopTray } from './tray/ensure-tray';
import { ensureMainWindow, ensureMcpRendererWindow, openMainWindow } from './windows/main-window';
import { rendererToolCallEnded, rendererToolCallStarted } from './windows/tool-calls';

/** Resolves when the services are starting; in a second process when the first has taken over. */
export async function startHost(shell: Shell): Promise<void> {
  try {
    await start(shell);
  } catch (error) {
    await endFailedStart(shell, error);
  }
}

async function start(shell: Shell): Promise<void> {
  const { app } = shell;
  outliveReaders();
  endOnUncaughtException(app);
  registerLinks(app);
  releaseReserveIfFull(app.folder('userData'));
  if (!(await takeInstanceLock(shell)) || makeWayForUpdate(app)) return app.quit();
  const host = createHost(shell, async (options) => (await import('../mcp/server')).createLocalMcpServer(options));
  registerAppEvents(host);
  // Last of all: until then an update's installer and late answers of the service still write to it.
  process.once('exit', () => host.store?.close());
  await app.whenReady();
  createMenu(host);
  ensureDesktopTray(host);
  startServiceSupervisor(host);
  startServices(host).catch((error: unknown) => endHostWithMessage(host, error));
}

/** An instance that hangs would keep all later ones out, and its user has no window in which to end it. */
async function takeInstanceLock({ app, dialogs }: Shell): Promise<boolean> {
  try {
    return await app.requestSingleInstanceLock();
  } catch (error) {
    if (!(error instanceof SilentInstance) || error.processId === null) throw error;
    const answer = await dialogs.showMessage({
      type: 'warning',
      title: DESKTOP_APP_NAME,
      message: 'Glimbra is already running, but doesn’t respond',
      detail: 'If you end it and start anew, what isn’t saved there is lost.',
      buttons: ['Cancel', 'End It and Start Anew'],
      defaultButton: 0,
      cancelButton: 0,
    });
    if (answer === 0) {
      app.exit(1);
      return new Promise(() => {}); // the end is near
    }
    process.kill(error.processId, 'SIGKILL');
    return app.requestSingleInstanceLock();
  }
}

/** True when an update was installed while this version was starting, or a link still led to it. */
function makeWayForUpdate(app: ShellApp): boolean {
  const installation = findInstallation();
  const version = installation?.findSuccessor();
  if (version) app.on('will-quit', () => installation?.start(version, process.argv.slice(2)));
  return Boolean(version);
}

/** The window's engine takes longer to start than all services, so it begins before they are even loaded. */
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

/** Whoever reads our output may go before us, as a terminal that closes. Each line would then be an exception. */
function outliveReaders(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
}

/** As Node does it, but the engine ends first: it has yet to write what pages have just stored. */
function endOnUncaughtException(app: ShellApp): void {
  process.on('uncaughtException', (error) => {
    unpatchedConsole.error(error); // the log has it already
    app.exit(1);
  });
}

function registerLinks(app: ShellApp): void {
  // A link must lead back to the same development run.
  const launch = { executable: process.execPath, args: process.argv.slice(1, 2) };
  app.registerLinkScheme(DESKTOP_LINK_SCHEME, isDesktopPackaged() ? undefined : launch);
}

const createMenu = (host: DesktopHost): void =>
  createDesktopMenu(host.shell, {
    openMainWindow: () => openMainWindow(host),
    openAboutWindow: () => openAboutWindow(host),
    getMainWindow: () => getMainWindow(host),
    quit: () => quitDesktopApp(host),
    openSupport: () => contactSupport(host),
  });
