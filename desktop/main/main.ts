// The host's entry: opens the window on the built page and answers what the page asks first.
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { createShell } from '@/desktop/shell/shell';
import { createHostBridge } from './bridge-handlers';
import {
  configureHost,
  DESKTOP_APP_ID,
  DESKTOP_APP_NAME,
  getAppVersion,
  getBridgeScriptPath,
  getDesktopAppIconPath,
  getDesktopBuildNumber,
  shouldEnableDesktopDevTools,
} from './configuration';
import { registerLocalProtocolHandler } from './local-protocol';
import { DesktopRendererServer } from './renderer-server';
import { DesktopModelManager } from './services/model-manager';
import { DesktopStore } from './store/desktop-store';

const isDevelopment = process.env.GLIMBRA_DESKTOP_DEV === '1';
const bridgeScript = isDevelopment ? resolve(import.meta.dirname, '../../dist/host/bridge.js') : getBridgeScriptPath();
const shell = createShell({
  name: DESKTOP_APP_NAME,
  id: DESKTOP_APP_ID,
  version: getAppVersion(),
  applicationFolder: resolve(import.meta.dirname, '..'),
  icon: getDesktopAppIconPath(),
  bridgeScript: readFileSync(bridgeScript, 'utf8'),
});
const { app } = shell;
configureHost({ app });

app.on('all-windows-closed', () => app.quit());
await app.whenReady();

const store = new DesktopStore({
  appVersion: getAppVersion(),
  appBuildNumber: getDesktopBuildNumber(),
  isPackaged: app.isPackaged,
  platform: process.platform as 'linux',
  userDataPath: app.folder('userData'),
  secrets: shell.secrets,
});
await store.init();
registerLocalProtocolHandler(shell, store, new DesktopModelManager({ cacheRoot: join(store.userDataPath, 'models') }));
createHostBridge(shell.messaging).handle('desktop:status', () => store.getStatus(null));

shell
  .createWindow({
    title: DESKTOP_APP_NAME,
    width: 1360,
    height: 900,
    minimumSize: { width: 1080, height: 720 },
    backgroundColor: '#0a0a0a',
    icon: getDesktopAppIconPath(),
    profile: 'main',
    show: true,
    allowDevTools: shouldEnableDesktopDevTools(),
  })
  .page.load(new DesktopRendererServer().resolveRendererUrl());
