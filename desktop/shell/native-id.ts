// The ids that the window system gives to windows. Dialogs use them to stay above their window.
import type { ShellWindow } from './types';

const ids = new WeakMap<ShellWindow, number>();

export function setNativeWindowId(window: ShellWindow, id: number | null): void {
  if (id === null) ids.delete(window);
  else ids.set(window, id);
}

/** Null when the window system gives no id, or while the window isn't on screen. */
export const nativeWindowId = (window: ShellWindow): number | null => ids.get(window) ?? null;
