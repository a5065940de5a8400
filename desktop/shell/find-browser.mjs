// Finds an installed Chromium, Chrome or Edge. Plain JavaScript, because the set-up script needs it
// before any package is installed.
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { posix, win32 } from 'node:path';

const SNAPS = '/snap/bin';

const NAMES = {
  linux: [
    ...['chromium', 'google-chrome-stable', 'google-chrome', 'microsoft-edge-stable'],
    `${SNAPS}/chromium`, // a snap can access few folders, so all others come first
    'chromium-browser', // often only starts the snap
  ],
  darwin: ['Google Chrome', 'Chromium', 'Microsoft Edge'].map((app) => `${app}.app/Contents/MacOS/${app}`),
  win32: ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'],
};

function foldersToSearch(platform, env) {
  if (platform === 'darwin') return ['/Applications', posix.join(env.HOME ?? homedir(), 'Applications')];
  if (platform === 'win32') return [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA];
  return [...(env.PATH ?? '').split(':'), '/usr/bin'].filter((folder) => folder !== SNAPS);
}

/** Returns the paths of installed browsers, the best first. `GLIMBRA_DESKTOP_BROWSER` overrides the search. */
export function findBrowsers({ platform = process.platform, env = process.env, exists = existsSync } = {}) {
  if (env.GLIMBRA_DESKTOP_BROWSER) return [env.GLIMBRA_DESKTOP_BROWSER];
  const { resolve } = platform === 'win32' ? win32 : posix;
  const folders = foldersToSearch(platform, env).filter(Boolean);
  const names = NAMES[platform] ?? NAMES.linux;
  return names.flatMap((name) => folders.map((folder) => resolve(folder, name))).filter((file) => exists(file));
}

export const findBrowser = (search) => findBrowsers(search)[0];
