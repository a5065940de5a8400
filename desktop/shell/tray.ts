import type { ShellTray, TrayOptions } from './types';

/** Null where the desktop shows no tray. Only the running system's code is loaded. */
export async function createTray(options: TrayOptions): Promise<ShellTray | null> {
  switch (process.platform) {
    case 'linux':
      return (await import('./tray-linux')).createLinuxTray(options);
    case 'darwin': {
      const [{ createHelperTray }, { macosTray }] = await Promise.all([
        import('./tray-helper'),
        import('./tray-macos'),
      ]);
      return createHelperTray(macosTray, options);
    }
    case 'win32': {
      const [{ createHelperTray }, { windowsTray }] = await Promise.all([
        import('./tray-helper'),
        import('./tray-windows'),
      ]);
      return createHelperTray(windowsTray, options);
    }
    default:
      return null;
  }
}
