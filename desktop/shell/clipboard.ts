// Reaches the clipboard without a window, so that it works from the tray too.
import type { Clipboard } from './types';

export const clipboard: Clipboard = {
  /** Loaded when it is first needed, as it takes longer than the rest of the shell. */
  async writeText(text) {
    const { default: clipboardy } = await import('clipboardy');
    await clipboardy.write(text);
  },
};
