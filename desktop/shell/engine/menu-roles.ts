// The standard items of the application's menu. Pages and the engine handle most of the shortcuts themselves; an item
// chosen from the menu has the same effect.
import { nativeWindowId } from '../native-id';
import { parseShortcut } from '../page/shortcut';
import type { MenuRole, ShellWindow } from '../types';
import type { PageTarget } from './page-navigation';
import { X11 } from './x11';

/** The window in which an item was chosen. */
export interface MenuContext {
  readonly window: ShellWindow;
  /** Null while the window has no engine. */
  readonly target: PageTarget | null;
}

interface StandardItem {
  readonly label: string;
  readonly shortcut: string;
  readonly run: (context: MenuContext) => Promise<void>;
  /** Set when the item works only through the window system. */
  readonly needsNativeWindow?: true;
}

const CONTROL = 2;
const SHIFT = 8;

/** Sends the shortcut to the page, which applies it to the editor's history or to the text in a field. */
function keyItem(label: string, shortcut: string): StandardItem {
  const { key, shift } = parseShortcut(shortcut);
  const letter = key.toUpperCase();
  const press = {
    key: shift ? letter : key,
    code: `Key${letter}`,
    windowsVirtualKeyCode: letter.charCodeAt(0),
    modifiers: CONTROL | (shift ? SHIFT : 0),
  };
  const run = async ({ target }: MenuContext) => {
    await target?.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press });
    await target?.session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press });
  };
  return { label, shortcut, run };
}

/** Presses the keys through the X server: the engine zooms only for real ones. `keyCode` is the same in all layouts. */
function zoomItem(label: string, shortcut: string, keyCode: number): StandardItem {
  const run = async ({ window }: MenuContext) => {
    const id = nativeWindowId(window);
    const x11 = id === null ? null : await X11.connect();
    if (id !== null) x11?.pressWithControl(id, keyCode);
    x11?.disconnect();
  };
  return { label, shortcut, run, needsNativeWindow: true };
}

async function toggleFullScreen({ target }: MenuContext): Promise<void> {
  if (!target) return;
  const { windowId, bounds } = await target.browser.send('Browser.getWindowForTarget', { targetId: target.id });
  const windowState = bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen';
  await target.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
}

/** The other roles exist only in the menu bar of macOS. */
export const STANDARD_ITEMS: Readonly<Partial<Record<MenuRole, StandardItem>>> = {
  undo: keyItem('Undo', 'Ctrl+Z'),
  redo: keyItem('Redo', 'Ctrl+Shift+Z'),
  cut: keyItem('Cut', 'Ctrl+X'),
  copy: keyItem('Copy', 'Ctrl+C'),
  paste: keyItem('Paste', 'Ctrl+V'),
  selectAll: keyItem('Select All', 'Ctrl+A'),
  resetZoom: zoomItem('Actual Size', 'Ctrl+0', 19),
  zoomIn: zoomItem('Zoom In', 'Ctrl++', 86),
  zoomOut: zoomItem('Zoom Out', 'Ctrl+−', 82),
  togglefullscreen: { label: 'Toggle Full Screen', shortcut: 'F11', run: toggleFullScreen },
  minimize: { label: 'Minimize', shortcut: 'Ctrl+M', run: async ({ window }) => window.minimize() },
  close: { label: 'Close', shortcut: 'Ctrl+W', run: async ({ window }) => window.close() },
};
