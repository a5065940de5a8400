// The application's menu. On Windows and Linux it shows when the user presses Alt or F10; its shortcuts always work.
import type { MenuItem, Shell, ShellWindow } from '@/desktop/shell/types';
import { DEFAULT_REMOTE_API_BASE_URL, DESKTOP_APP_NAME, shouldEnableDesktopDevTools } from '../configuration';
import { openDesktopExternalUrl } from '../external-navigation';

export interface DesktopMenuOptions {
  readonly openMainWindow: () => void;
  readonly openAboutWindow: () => void;
  readonly getMainWindow: () => ShellWindow | null;
  readonly quit: () => void;
  readonly openSupport: () => void;
}

const SEPARATOR: MenuItem = { type: 'separator' };

const isMac = (shell: Shell): boolean => shell.app.platform === 'darwin';

export function createDesktopMenu(shell: Shell, options: DesktopMenuOptions): void {
  const aboutItem: MenuItem = { label: 'About Glimbra', click: options.openAboutWindow };
  const quitItem: MenuItem = isMac(shell)
    ? { label: 'Quit Glimbra', shortcut: 'Cmd+Q', click: options.quit }
    : { label: 'Exit Glimbra', shortcut: 'Ctrl+Q', click: options.quit };
  const commonMenus = [createEditMenu(), createViewMenu(shell, options), createWindowMenu(shell)];
  shell.setMenu(
    isMac(shell)
      ? [
          {
            label: DESKTOP_APP_NAME,
            submenu: [
              aboutItem,
              SEPARATOR,
              { role: 'services' },
              SEPARATOR,
              { role: 'hide' },
              { role: 'hideOthers' },
              { role: 'unhide' },
              SEPARATOR,
              quitItem,
            ],
          },
          ...commonMenus,
          createHelpMenu(shell, options),
        ]
      : [
          { label: 'File', submenu: [{ label: 'Open Glimbra', click: options.openMainWindow }, SEPARATOR, quitItem] },
          ...commonMenus,
          createHelpMenu(shell, options, [aboutItem, SEPARATOR]),
        ],
  );
  shell.app.name = DESKTOP_APP_NAME;
}

const createEditMenu = (): MenuItem => ({
  label: 'Edit',
  submenu: [
    { role: 'undo' },
    { role: 'redo' },
    SEPARATOR,
    { role: 'cut' },
    { role: 'copy' },
    { role: 'paste' },
    { role: 'selectAll' },
  ],
});

function createViewMenu(shell: Shell, { openMainWindow, getMainWindow }: DesktopMenuOptions): MenuItem {
  const toolsItem: MenuItem = {
    label: 'Toggle Developer Tools',
    shortcut: isMac(shell) ? 'Alt+Cmd+I' : 'Ctrl+Shift+I',
    click: () => getMainWindow()?.page.toggleDevTools(),
  };
  return {
    label: 'View',
    submenu: [
      { label: 'Show Glimbra', click: openMainWindow },
      SEPARATOR,
      { role: 'resetZoom' },
      { role: 'zoomIn' },
      { role: 'zoomOut' },
      SEPARATOR,
      { role: 'togglefullscreen' },
      ...(shouldEnableDesktopDevTools() ? [SEPARATOR, toolsItem] : []),
    ],
  };
}

const createWindowMenu = (shell: Shell): MenuItem => ({
  label: 'Window',
  submenu: isMac(shell)
    ? [{ role: 'minimize' }, { role: 'zoom' }, SEPARATOR, { role: 'front' }]
    : [{ role: 'minimize' }, { role: 'close' }],
});

function createHelpMenu(shell: Shell, { openSupport }: DesktopMenuOptions, before: readonly MenuItem[] = []): MenuItem {
  const createLink = (label: string, path: string): MenuItem => ({
    label,
    click: () => openDesktopExternalUrl(shell, DEFAULT_REMOTE_API_BASE_URL + path),
  });
  return {
    label: 'Help',
    submenu: [
      ...before,
      createLink('Downloads', '/download'),
      createLink('FAQ', '/#faq'),
      { label: 'Contact Support', click: openSupport },
    ],
  };
}
