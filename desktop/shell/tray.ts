import type { ShellTray, TrayOptions } from './types';

/** Resolves to null when the desktop has no tray. Loads only the code for the current system. */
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
