// Reaches the clipboard without a window, so that it works from the tray too.
import clipboardy from 'clipboardy';
import type { Clipboard } from './types';

export const clipboard: Clipboard = {
  writeText: (text) => clipboardy.write(text),
};
