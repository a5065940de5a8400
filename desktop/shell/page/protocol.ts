// What a page and the host say to each other over the bridge's socket. Both ends import this.

/** The lasting address of all pages. The engine maps the name to the page server's port. */
export const PAGE_ORIGIN = 'http://renderer.glimbra.localhost';

export const SOCKET_PATH = '/bridge';

export type FrameFromPage =
  | { readonly kind: 'call'; readonly id: number; readonly channel: string; readonly message: unknown }
  | { readonly kind: 'send'; readonly channel: string; readonly message: unknown };

export type FrameToPage =
  | { readonly kind: 'result'; readonly id: number; readonly result: unknown }
  | { readonly kind: 'error'; readonly id: number; readonly message: string }
  | { readonly kind: 'event'; readonly channel: string; readonly payload: unknown };

/** What the shell hands to the bridge script: a free name around its text, so that no page script ever sees it. */
export interface ShellSettings {
  /** Tells the host which page a socket belongs to, and that no frame within it opened the socket. */
  readonly ticket: string;
}
