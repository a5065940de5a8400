// Finds the system's folders for an application's data and logs.
import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { posix, resolve, win32 } from 'node:path';

export interface FolderSearch {
  readonly name: string;
  readonly platform: NodeJS.Platform;
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** `GLIMBRA_DESKTOP_USER_DATA` puts everything into one folder, which tests need. */
export function findFolders({ name, platform, env }: FolderSearch): {
  readonly userData: string;
  readonly logs: string;
} {
  const given = env.GLIMBRA_DESKTOP_USER_DATA;
  if (given) return { userData: resolve(given), logs: resolve(given, 'logs') };
  const { join } = platform === 'win32' ? win32 : posix;
  const home = env.HOME ?? env.USERPROFILE ?? homedir();
  const within = (userData: string) => ({ userData, logs: join(userData, 'logs') });
  switch (platform) {
    case 'darwin':
      return { userData: join(home, 'Library/Application Support', name), logs: join(home, 'Library/Logs', name) };
    case 'win32':
      return within(join(env.APPDATA ?? join(home, 'AppData', 'Roaming'), name));
    default:
      return within(join(env.XDG_DATA_HOME || join(home, '.local/share'), name));
  }
}

/**
 * The folder for the browser's profiles. A browser from a snap can't access hidden folders in the user's home, such as
 * the data folder, so it gets a place in the snap's own folder.
 */
export function findEngineFolder(userData: string, browser: string | undefined, home = homedir()): string {
  const [, snap] = /^\/snap\/bin\/(\w+)/.exec(browser ?? '') ?? [];
  return snap
    ? resolve(home, 'snap', snap, 'common', `engine${userData.replaceAll('/', '-')}`)
    : resolve(userData, 'engine');
}

/** Creates a folder that only its owner can open. */
export function createFolder(folder: string): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}
