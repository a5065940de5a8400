// Accesses the clipboard without a window, so that copying also works from the tray.
import type { Clipboard } from './types';

export const clipboard: Clipboard = {
  /** Loads its package only when needed because that takes longer than loading the rest of the shell. */
  async writeText(text) {
    const { default: clipboardy } = await import('clipboardy');
    await clipboardy.write(text);
  },
};
