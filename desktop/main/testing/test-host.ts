// The whole host without a browser: real services and a real store, with a fake shell that records all calls.
import { vi } from 'vitest';
import { FakeShell, type FakeShellOptions, type FakeWindow } from '@/desktop/shell/testing/fake-shell';
import { configureHost } from '../configuration';
import { registerAppEvents } from '../lifecycle/app-events';
import { closeDesktopServices } from '../lifecycle/graceful-quit';
import type { DesktopHost } from '../lifecycle/host';
import { createHost, startServices } from '../lifecycle/start';
import { ensureDesktopTray } from '../lifecycle/tray/ensure-tray';
import type { CreateLocalMcpServer } from '../mcp/local-mcp-server';
import { drawTestFile } from './draw-file';
import { createTestFolder, removeTestStores } from './test-store';

export interface TestHostOptions extends FakeShellOptions {
  readonly createMcpServer?: CreateLocalMcpServer;
  /** Command-line arguments after the name of the program. */
  readonly args?: readonly string[];
  /** False for a development run. */
  readonly isPackaged?: boolean;
  readonly folder?: string;
}

export interface TestHost {
  readonly host: DesktopHost;
  readonly shell: FakeShell;
  /** Returns the open main window. */
  window(): FakeWindow;
}

const hosts: DesktopHost[] = [];

/** For `afterEach`. */
export async function endTestHosts(): Promise<void> {
  vi.useRealTimers();
  for (const host of hosts.splice(0)) {
    closeDesktopServices(host);
    await vi.waitUntil(() => !host.mcpStartInFlight);
    host.store?.close();
  }
  removeTestStores();
}

/** Creates the host, but doesn't start its services. */
export async function createTestHost(options: TestHostOptions = {}): Promise<TestHost> {
  const { args = [], isPackaged = true, folder = createTestFolder(), createMcpServer = null } = options;
  process.argv = ['node', 'main.js', ...args];
  const env = { GLIMBRA_DESKTOP_USER_DATA: folder, ...(isPackaged ? {} : { GLIMBRA_DESKTOP_DEV: '1' }) };
  const shell = new FakeShell({ ...options, env });
  configureHost(shell);
  const host = createHost(shell, createMcpServer);
  vi.spyOn(host.exportWorker, 'drawFile').mockImplementation(drawTestFile);
  hosts.push(host);
  registerAppEvents(host);
  await shell.app.whenReady();
  await ensureDesktopTray(host);
  const window = () => {
    const [first] = shell.windows();
    if (!first) throw new Error('There is no window.');
    return first;
  };
  return { host, shell, window };
}

export async function startTestHost(options?: TestHostOptions): Promise<TestHost> {
  const test = await createTestHost(options);
  await startServices(test.host);
  return test;
}
