// What a page and the host say to each other. Both ends import this.

/** The host name of all pages. The engine maps it to the page server's port. */
export const PAGE_HOST = 'renderer.glimbra.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** The shell's own addresses stand beside those of the pages. */
export const SHELL_PATH = '/glimbra-shell/';
export const SOCKET_PATH = `${SHELL_PATH}bridge`;
export const QUESTION_PATH = `${SHELL_PATH}question`;

/** What the shell hands to the bridge script: a name around its text, so that no other script ever sees it. */
export interface ShellSettings {
  /** Tells the host which page asks, and that it is no frame within that page. */
  readonly ticket: string;
  /** Keeps the keys for reloading and for developer tools. */
  readonly isForDevelopers: boolean;
  /** The page draws the application's menu bar when the user asks for it. */
  readonly hasMenuBar: boolean;
}

// ------------------------------------------------------------------ over the socket

export type FrameFromPage =
  | { readonly kind: 'call'; readonly id: number; readonly channel: string; readonly message: unknown }
  | { readonly kind: 'send'; readonly channel: string; readonly message: unknown }
  | PageReport;

/** What happens in a page's window. */
export type PageReport =
  | { readonly kind: 'focused' }
  /** Size or state. */
  | { readonly kind: 'window-changed' }
  | { readonly kind: 'new-window'; readonly url: string }
  /** Answered with `menu`. */
  | { readonly kind: 'menu-wanted' }
  | { readonly kind: 'menu-chosen'; readonly id: number }
  /** Something to do with the text that has the focus. */
  | { readonly kind: 'text'; readonly action: TextAction };

export type TextAction = 'cut' | 'copy' | 'paste' | 'selectAll';

export type FrameToPage =
  | { readonly kind: 'result'; readonly id: number; readonly result: unknown }
  | { readonly kind: 'error'; readonly id: number; readonly message: string }
  | { readonly kind: 'event'; readonly channel: string; readonly payload: unknown }
  | { readonly kind: 'wanted-keys'; readonly keys: WantedKeys }
  | { readonly kind: 'menu'; readonly menus: readonly Menu[] };

/** The keys that the host decides on before the page sees them. */
export type WantedKeys = 'all' | readonly Shortcut[];

/** `key` is in lower case. */
export interface Shortcut {
  readonly key: string;
  readonly alt: boolean;
  readonly control: boolean;
  readonly meta: boolean;
  readonly shift: boolean;
}

/** One title of the menu bar, and what is below it. */
export interface Menu {
  readonly label: string;
  readonly entries: readonly MenuEntry[];
}

export type MenuEntry =
  | 'separator'
  /** Without an id it can't be chosen now. */
  | { readonly label: string; readonly shortcut?: string; readonly id?: number };

// ------------------------------------------------------------------ questions that hold the page until they are answered

export interface KeyPress extends Shortcut {
  readonly isAutoRepeat: boolean;
}

export type PageQuestion =
  { readonly kind: 'key'; readonly press: KeyPress } | { readonly kind: 'navigate'; readonly url: string };

/** `refuse`: what the page was about to do must not happen. */
export type PageAnswer = 'refuse' | 'allow';
