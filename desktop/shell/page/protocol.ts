// The messages between a page and the host. Both ends import this file.

/** The host name of all pages. The engine maps it to the page server's port. */
export const PAGE_HOST = 'renderer.glimbra.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** The shell's own paths, on the same origin as the pages. */
export const SHELL_PATH = '/glimbra-shell/';
export const SOCKET_PATH = `${SHELL_PATH}bridge`;
export const QUESTION_PATH = `${SHELL_PATH}question`;

/** The settings of the bridge script. They are passed to the function around it, so that no other script sees them. */
export interface ShellSettings {
  /** Identifies the page to the host. Frames within the page don't have it. */
  readonly ticket: string;
  /** Keeps the shortcuts for reloading and for developer tools. */
  readonly isForDevelopers: boolean;
  /** The page draws the application's menu bar when the user asks for it. */
  readonly hasMenuBar: boolean;
}

// ------------------------------------------------------------------ over the socket

export type FrameFromPage =
  | { readonly kind: 'call'; readonly id: number; readonly channel: string; readonly message: unknown }
  | { readonly kind: 'send'; readonly channel: string; readonly message: unknown }
  | PageReport;

/** Events in a page's window. */
export type PageReport =
  | { readonly kind: 'focused' }
  /** The window's size or state has changed. */
  | { readonly kind: 'window-changed' }
  | { readonly kind: 'new-window'; readonly url: string }
  /** The host responds with `menu`. */
  | { readonly kind: 'menu-wanted' }
  | { readonly kind: 'menu-chosen'; readonly id: number }
  /** An action on the focused text. */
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

/** A title in the menu bar, and the entries below it. */
export interface Menu {
  readonly label: string;
  readonly entries: readonly MenuEntry[];
}

export type MenuEntry =
  | 'separator'
  /** Disabled without an id. */
  | { readonly label: string; readonly shortcut?: string; readonly id?: number };

// ------------------------------------------------------------------ questions that block the page

export interface KeyPress extends Shortcut {
  readonly isAutoRepeat: boolean;
}

export type PageQuestion =
  { readonly kind: 'key'; readonly press: KeyPress } | { readonly kind: 'navigate'; readonly url: string };

/** `refuse`: the page must ignore the key, or stay where it is. */
export type HostDecision = 'refuse' | 'allow';
