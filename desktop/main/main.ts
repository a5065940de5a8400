// The host's entry: opens the window on the built page and answers what the page asks first.
import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, join, resolve } from 'node:path';
import { createShell } from '@/desktop/shell/shell';
import { createHostBridge } from './bridge-handlers';
import {
  configureHost,
  DEFAULT_RENDERER_URL,
  DESKTOP_APP_ID,
  DESKTOP_APP_NAME,
  getAppVersion,
  getBridgeScriptPath,
  getDesktopAppIconPath,
  getDesktopBuildNumber,
  shouldEnableDesktopDevTools,
} from './configuration';
import { DesktopStore } from './store/desktop-store';

const MIME_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
};
const isDevelopment = process.env.GLIMBRA_DESKTOP_DEV === '1';
const pagesFolder = resolve(import.meta.dirname, '../pages');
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

shell.schemes.handle('glimbra-app', async ({ url }) => {
  const path = join('/', decodeURIComponent(new URL(url).pathname));
  const file = await readFile(join(pagesFolder, path)).catch(() => null);
  if (!file) return new Response('Not found', { status: 404 });
  return new Response(new Uint8Array(file), {
    headers: { 'content-type': MIME_TYPES[extname(path)] ?? 'application/octet-stream' },
  });
});

const store = new DesktopStore({
  appVersion: getAppVersion(),
  appBuildNumber: getDesktopBuildNumber(),
  isPackaged: app.isPackaged,
  platform: process.platform as 'linux',
  userDataPath: app.folder('userData'),
  secrets: shell.secrets,
});
await store.init();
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
  .page.load(
    app.isPackaged
      ? 'glimbra-app://renderer/desktop/index.html'
      : (process.env.GLIMBRA_DESKTOP_RENDERER_URL ?? DEFAULT_RENDERER_URL),
  );
