import { createLinuxTray } from './tray-linux';
import type { ShellTray, TrayOptions } from './types';

/** Null where the desktop shows no tray. */
export async function createTray(options: TrayOptions): Promise<ShellTray | null> {
  return process.platform === 'linux' ? createLinuxTray(options) : null;
}
