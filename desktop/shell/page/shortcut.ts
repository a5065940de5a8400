import type { KeyPress, Shortcut } from './protocol';

/** Parses a shortcut such as "Ctrl+Shift+I" or "Alt+Cmd+I". */
export function parseShortcut(text: string): Shortcut {
  const parts = text.toLowerCase().split('+');
  return {
    key: parts.at(-1) ?? '',
    alt: parts.includes('alt'),
    control: parts.includes('ctrl'),
    meta: parts.includes('cmd'),
    shift: parts.includes('shift'),
  };
}

export function isShortcut(press: KeyPress, { key, alt, control, meta, shift }: Shortcut): boolean {
  const hasModifiers = press.alt === alt && press.control === control && press.meta === meta && press.shift === shift;
  return hasModifiers && press.key.toLowerCase() === key;
}
