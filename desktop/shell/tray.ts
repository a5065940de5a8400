import { createHelperTray } from './tray-helper';
import { createLinuxTray } from './tray-linux';
import { macosTray } from './tray-macos';
import { windowsTray } from './tray-windows';
import type { ShellTray, TrayOptions } from './types';

/** Null where the desktop shows no tray. */
export async function createTray(options: TrayOptions): Promise<ShellTray | null> {
  switch (process.platform) {
    case 'linux':
      return createLinuxTray(options);
    case 'darwin':
      return createHelperTray(macosTray, options);
    case 'win32':
      return createHelperTray(windowsTray, options);
    default:
      return null;
  }
}
