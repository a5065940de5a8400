// The icon in the system's tray, through which users reach the host while no window is open.
import type { MenuItem, Shell, ShellTray, ShellWindow } from '@/desktop/shell/types';
import { DESKTOP_APP_NAME } from '../../configuration';
import { createTrayImage } from './tray-image';

export interface DesktopTrayOptions {
  readonly openMainWindow: () => void;
  readonly getMainWindow: () => ShellWindow | null;
  readonly hideMainWindow: () => void;
  readonly getLocalMcpEndpoint: () => string | null;
  readonly getLocalMcpToken: () => string | null;
  readonly quit: () => void;
  /** Called when the panel that showed the icon is gone. */
  readonly onGone: () => void;
}

const PLATFORMS: readonly NodeJS.Platform[] = ['darwin', 'win32', 'linux'];

/** Resolves to null where trays aren't supported, or when creating one fails. */
export async function createDesktopTray(shell: Shell, options: DesktopTrayOptions): Promise<DesktopTray | null> {
  if (!PLATFORMS.includes(shell.app.platform) || !shell.app.isReady) return null;
  try {
    const tray = await shell.createTray({ image: await createTrayImage(shell), tooltip: DESKTOP_APP_NAME });
    return tray && new DesktopTray(shell, tray, options);
  } catch (error) {
    console.warn('Failed to create Glimbra tray:', error);
    return null;
  }
}

export class DesktopTray {
  constructor(
    private readonly shell: Pick<Shell, 'app' | 'clipboard'>,
    private readonly tray: ShellTray,
    private readonly options: DesktopTrayOptions,
  ) {
    this.refreshMenu();
    const showMenu = () => {
      this.refreshMenu();
      tray.popUpMenu();
    };
    tray.on('click', shell.app.platform === 'win32' ? options.openMainWindow : showMenu);
    tray.on('right-click', showMenu);
    tray.on('gone', options.onGone);
  }

  /** Must be called after every change that the menu shows. */
  refreshMenu(): void {
    this.tray.setMenu(this.#createMenu());
  }

  destroy(): void {
    this.tray.destroy();
  }

  #createMenu(): readonly MenuItem[] {
    const { openMainWindow, getMainWindow, hideMainWindow, getLocalMcpEndpoint, getLocalMcpToken, quit } = this.options;
    const isVisible = getMainWindow()?.isVisible ?? false;
    const endpoint = getLocalMcpEndpoint();
    const isMac = this.shell.app.platform === 'darwin';
    return [
      { label: 'Glimbra', enabled: false },
      { type: 'separator' },
      { label: isVisible ? 'Focus Glimbra' : 'Open Glimbra', click: openMainWindow },
      { label: 'Hide Window', enabled: isVisible, click: hideMainWindow },
      { type: 'separator' },
      { label: endpoint ? 'Local MCP: Running' : 'Local MCP: Starting', enabled: false },
      this.#createCopyItem('Copy MCP Endpoint', endpoint),
      this.#createCopyItem('Copy MCP Token', getLocalMcpToken()),
      { type: 'separator' },
      { label: isMac ? 'Quit Glimbra' : 'Exit Glimbra', click: quit },
    ];
  }

  #createCopyItem(label: string, text: string | null): MenuItem {
    if (!text) return { label, enabled: false };
    const copy = () =>
      this.shell.clipboard.writeText(text).catch((error: unknown) => {
        console.warn('[Desktop] Failed to copy text to the clipboard:', error);
      });
    return { label, click: copy };
  }
}
