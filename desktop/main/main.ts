// The host's entry point. Only one instance runs: it starts the services, and opens the window once the shell is ready.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { restartWithoutConsole } from '@/desktop/shell/console';
import { createShell } from '@/desktop/shell/shell';
import {
  configureHost,
  DESKTOP_APP_ID,
  DESKTOP_APP_NAME,
  getAppVersion,
  getBridgeScriptPath,
  getDesktopAppIconPath,
  isDevelopmentRun,
} from './configuration';
import { startHost } from './lifecycle/start';
import { registerLocalProtocolScheme } from './local-protocol';
import { createContentPolicy } from './local-protocol/content-policy';
import { initDesktopFileLogging } from './logging';
import { initDesktopCrashReporting } from './logging/crash-reporting';
import { RELEASE } from './release';

if (RELEASE) restartWithoutConsole();
const shell = createShell({
  name: DESKTOP_APP_NAME,
  id: DESKTOP_APP_ID,
  version: getAppVersion(),
  applicationFolder: resolve(import.meta.dirname, '..'),
  icon: getDesktopAppIconPath(),
  bridgeScript: readFileSync(getBridgeScriptPath(), 'utf8'),
  contentPolicy: createContentPolicy(isDevelopmentRun()),
});
configureHost(shell);
registerLocalProtocolScheme(shell);
initDesktopFileLogging(shell.app);
initDesktopCrashReporting(shell.app);
await startHost(shell);
