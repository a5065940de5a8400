// The application's menu. Its shortcuts always work. The engine's windows have no menu bar, so pages draw one when the
// user opens the menu.
import { nativeWindowId } from '../native-id';
import type { KeyPress, Menu, MenuEntry, Shortcut } from '../page/protocol';
import { isShortcut, parseShortcut } from '../page/shortcut';
import type { MenuItem, ShellWindow } from '../types';
import { type MenuContext, STANDARD_ITEMS } from './menu-roles';

/** An item that the user can choose: neither a separator nor a submenu. */
type Choice = Exclude<MenuItem, { readonly type: 'separator' } | { readonly submenu: unknown }>;

function choicesOf(item: MenuItem): readonly Choice[] {
  if ('submenu' in item) return item.submenu.flatMap(choicesOf);
  return 'type' in item ? [] : [item];
}

/** The item's shortcut if the host has to handle it, or else null. */
function shortcutOf(item: Choice): Shortcut | null {
  if ('role' in item) return item.role === 'minimize' ? parseShortcut('Ctrl+M') : null;
  return item.shortcut && item.click && item.enabled !== false ? parseShortcut(item.shortcut) : null;
}

function run(item: Choice, context: MenuContext): void {
  if ('role' in item)
    STANDARD_ITEMS[item.role]?.run(context).catch(() => {}); // the window has just closed
  else if (item.enabled !== false) item.click?.();
}

export class ApplicationMenu {
  #items: readonly MenuItem[] = [];
  /** Pages refer to an item by its index in this list. */
  #choices: readonly Choice[] = [];

  set(items: readonly MenuItem[]): void {
    this.#items = items;
    this.#choices = items.flatMap(choicesOf);
  }

  get shortcuts(): readonly Shortcut[] {
    return this.#choices.flatMap((item) => shortcutOf(item) ?? []);
  }

  /** Returns false when no item has this shortcut. */
  press(press: KeyPress, context: MenuContext): boolean {
    const item = this.#choices.find((choice) => {
      const shortcut = shortcutOf(choice);
      return shortcut !== null && isShortcut(press, shortcut);
    });
    // Deferred, because the page is blocked until this method returns.
    if (item && !press.isAutoRepeat) setImmediate(() => run(item, context));
    return item !== undefined;
  }

  choose(id: number, context: MenuContext): void {
    const item = this.#choices[id];
    if (item) run(item, context);
  }

  /** The menus that a page in this window draws. */
  describe(window: ShellWindow): readonly Menu[] {
    const entriesOf = (item: MenuItem): readonly MenuEntry[] => {
      if ('submenu' in item) return item.submenu.flatMap(entriesOf);
      if ('type' in item) return ['separator'];
      const id = this.#choices.indexOf(item);
      if ('role' in item) {
        const standard = STANDARD_ITEMS[item.role];
        if (!standard || (standard.needsNativeWindow && nativeWindowId(window) === null)) return [];
        return [{ label: standard.label, shortcut: standard.shortcut, id }];
      }
      const { label, shortcut, click, enabled = true } = item;
      return [{ label, shortcut, id: click && enabled ? id : undefined }];
    };
    return this.#items.flatMap((item) => ('submenu' in item ? { label: item.label, entries: entriesOf(item) } : []));
  }
}
