import type { KeyInput, ShellWindow } from '@/desktop/shell/types';
import { shouldEnableDesktopDevTools, shouldOpenDesktopDevToolsOnStart } from '../../configuration';

export function isDevToolsShortcut(input: KeyInput, platform: NodeJS.Platform): boolean {
  if (input.isAutoRepeat) return false;
  const hasModifiers = platform === 'darwin' ? input.meta && input.alt : input.control && input.shift;
  return input.key === 'F12' || (input.key.toLowerCase() === 'i' && hasModifiers);
}

/** Does nothing when developer tools are disabled: the keys then reach the page. */
export function registerDevToolsShortcuts({ page }: ShellWindow, platform: NodeJS.Platform): void {
  if (!shouldEnableDesktopDevTools()) return;
  page.on('key', (input) => {
    if (!isDevToolsShortcut(input, platform)) return;
    input.preventDefault();
    page.toggleDevTools();
  });
  if (shouldOpenDesktopDevToolsOnStart()) page.once('loaded', () => page.openDevTools());
}
