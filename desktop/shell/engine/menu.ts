// Application windows have no menu bar here. The menu's shortcuts work all the same.
import type { KeyPress, Shortcut } from '../page/protocol';
import { isShortcut, parseShortcut } from '../page/shortcut';
import type { MenuItem, ShellWindow } from '../types';

interface Entry {
  readonly shortcut: Shortcut;
  readonly run: (window: ShellWindow) => void;
}

function entriesOf(item: MenuItem): readonly Entry[] {
  if ('submenu' in item) return item.submenu.flatMap(entriesOf);
  if ('role' in item) {
    // The engine has keys of its own for the other roles.
    return item.role === 'minimize' ? [{ shortcut: parseShortcut('Ctrl+M'), run: (window) => window.minimize() }] : [];
  }
  if (!('label' in item) || !item.shortcut || !item.click || item.enabled === false) return [];
  const { shortcut, click } = item;
  return [{ shortcut: parseShortcut(shortcut), run: () => click() }];
}

export class MenuKeys {
  #entries: readonly Entry[] = [];

  set(items: readonly MenuItem[]): void {
    this.#entries = items.flatMap(entriesOf);
  }

  get shortcuts(): readonly Shortcut[] {
    return this.#entries.map(({ shortcut }) => shortcut);
  }

  /** False: no item has this shortcut. */
  press(press: KeyPress, window: ShellWindow): boolean {
    const entry = this.#entries.find(({ shortcut }) => isShortcut(press, shortcut));
    // Afterwards, as the page stands still until its question is answered.
    if (entry && !press.isAutoRepeat) setImmediate(() => entry.run(window));
    return entry !== undefined;
  }
}
