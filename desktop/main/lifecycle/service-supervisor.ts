// Restores the tray and the server for agents, which may get lost while the host runs for days.

import { isTrayDisabled, SERVICE_SUPERVISOR_INTERVAL_MS } from '../settings';
import { type DesktopHost, isEnding } from './host';
import { cancelLocalMcpRestart, startLocalMcpServer } from './local-mcp';
import { ensureDesktopTray } from './tray/ensure-tray';

export function startServiceSupervisor(host: DesktopHost): void {
  if (host.stopServiceSupervisor) return;
  const timer = setInterval(() => runServiceSupervisorTick(host), SERVICE_SUPERVISOR_INTERVAL_MS).unref();
  host.stopServiceSupervisor = () => {
    clearInterval(timer);
    host.stopServiceSupervisor = null;
    cancelLocalMcpRestart(host);
  };
}

export async function runServiceSupervisorTick(host: DesktopHost): Promise<void> {
  if (isEnding(host)) return;
  const trayCheck = superviseTray(host);
  superviseLocalMcpServer(host);
  await trayCheck;
}

async function superviseTray(host: DesktopHost): Promise<void> {
  if (isTrayDisabled() || host.desktopTray) return;
  if (!host.hasLoggedMissingTray) console.warn('[Desktop] Tray is missing; attempting to recreate it.');
  host.hasLoggedMissingTray = (await ensureDesktopTray(host)) === null;
}

function superviseLocalMcpServer(host: DesktopHost): void {
  const isHandled = !host.isStoreReady || host.mcpStartInFlight || host.mcpRestartTimer || host.mcpServer?.isRunning();
  if (!host.createMcpServer || isHandled) return;
  console.warn('[Desktop] Local MCP server is not running; attempting to restart it.');
  startLocalMcpServer(host);
}
