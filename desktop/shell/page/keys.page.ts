// Offers key presses to the host before the page, and disables browser shortcuts, which an application doesn't need.
import { replaceDefault } from './default-action.page';
import { getKeyName } from './key-name.page';
import type { KeyPress, ShellSettings, Shortcut, WantedKeys } from './protocol';
import { askHost } from './question.page';
import { isShortcut } from './shortcut';

/** "mod" is Command on macOS, Control elsewhere. Option isn't "alt", because it types characters and moves by words. */
const BROWSER_KEYS = [
  ...['d', 'e', 'f', 'g', 'h', 'j', 'k', 'l', 'n', 'o', 'p', 's', 't', 'u'].map((key) => `mod ${key}`),
  ...['b', 'd', 'g', 'm', 'n', 'o', 'p', 's', 't', 'delete'].map((key) => `mod shift ${key}`),
  ...['d', 'e', 'f', 'arrowleft', 'arrowright', 'home'].map((key) => `alt ${key}`),
  // Special keys for browsers on some keyboards
  ...['back', 'forward', 'home', 'search', 'favorites', 'stop'].map((key) => `browser${key}`),
  ...['f1', 'f3', 'f6', 'f7', 'shift escape', 'shift f6'],
];
const DEVELOPER_KEYS = [
  ...['mod r', 'mod shift r', 'f5', 'mod f5', 'shift f5', 'mod shift f5', 'browserrefresh'],
  ...['mod shift i', 'mod shift j', 'mod shift c', 'f12'],
];

function nameOf({ key, alt, control, meta, shift }: Shortcut): string {
  const isMac = navigator.platform.startsWith('Mac');
  const parts = [(isMac ? meta : control) && 'mod', alt && (isMac ? 'option' : 'alt'), shift && 'shift', key];
  return parts.filter(Boolean).join(' ');
}

function pressOf(event: KeyboardEvent): KeyPress {
  return {
    key: getKeyName(event),
    isAutoRepeat: event.repeat,
    alt: event.altKey,
    control: event.ctrlKey,
    meta: event.metaKey,
    shift: event.shiftKey,
  };
}

export interface KeyReporter {
  setWantedKeys(keys: WantedKeys): void;
}

export function reportKeys({ ticket, isForDevelopers }: ShellSettings): KeyReporter {
  const browserKeys = new Set([...BROWSER_KEYS, ...(isForDevelopers ? [] : DEVELOPER_KEYS)]);
  let wanted: WantedKeys = 'all'; // until the host sends its list

  addEventListener(
    'keydown',
    (event) => {
      const press = pressOf(event);
      const name = nameOf({ ...press, key: press.key.toLowerCase() }).replace(/^.* (?=browser)/, ''); // drops modifiers
      const isWanted = wanted === 'all' || wanted.some((shortcut) => isShortcut(press, shortcut));
      if (isWanted && askHost(ticket, { kind: 'key', press }) === 'refuse') {
        event.preventDefault();
        event.stopImmediatePropagation();
      } else if (browserKeys.has(name)) {
        replaceDefault(event);
      }
    },
    { capture: true },
  );

  return {
    setWantedKeys: (keys) => {
      wanted = keys;
    },
  };
}
