import type { ShellTray, TrayOptions } from './types';

/** Null where the desktop shows no tray. */
export async function createTray(_options: TrayOptions): Promise<ShellTray | null> {
  return null;
}
