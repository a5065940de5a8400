// The context menu of text fields. The browser's own menu would also offer the browser's tools.
import style from './menu-bar.css?inline';
import { createElement, drawEntry } from './menu-bar.page';
import type { TextAction } from './protocol';
import type { PageSocket } from './socket.page';

type TextField = HTMLInputElement | HTMLTextAreaElement | HTMLElement;

const NON_TEXT_TYPES = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];
const TEXT_FIELDS = [
  `input${NON_TEXT_TYPES.map((type) => `:not([type=${type}])`).join('')}:enabled`,
  'textarea:enabled',
  '[contenteditable]:not([contenteditable="false"])',
].join();

const ITEMS: readonly { readonly action: TextAction; readonly label: string; readonly shortcut: string }[] = [
  { action: 'cut', label: 'Cut', shortcut: 'Ctrl+X' },
  { action: 'copy', label: 'Copy', shortcut: 'Ctrl+C' },
  { action: 'paste', label: 'Paste', shortcut: 'Ctrl+V' },
  { action: 'selectAll', label: 'Select All', shortcut: 'Ctrl+A' },
];

/** Listeners with this option run before the page's own. */
const CAPTURE = { capture: true };
const MARGIN = 8;

function canDo(action: TextAction, field: TextField): boolean {
  const isInput = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  const isReadOnly = isInput && field.readOnly;
  const isSecret = field instanceof HTMLInputElement && field.type === 'password';
  // Fields for numbers and e-mail addresses don't reveal their selection.
  const hasSelection = isInput
    ? field.selectionStart === null || field.selectionStart !== field.selectionEnd
    : getSelection()?.isCollapsed === false;
  switch (action) {
    case 'cut':
      return hasSelection && !isReadOnly && !isSecret;
    case 'copy':
      return hasSelection && !isSecret;
    case 'paste':
      return !isReadOnly;
    case 'selectAll':
      return true;
  }
}

/** Selects the text again by script, which removes the touch handles: with them, the browser shows its own menu. */
function hideTouchHandles(field: TextField): void {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  const { selectionStart, selectionEnd } = field;
  if (selectionStart !== null) field.setSelectionRange(selectionStart, selectionEnd);
}

export function offerTextMenu(socket: PageSocket): void {
  const host = createElement('div', { popover: 'manual', 'data-context': '' });
  const root = host.attachShadow({ mode: 'open' });
  const buttons = () => [...root.querySelectorAll<HTMLButtonElement>('button:enabled')];
  const findActive = () => buttons().findIndex((button) => button.hasAttribute('data-active'));
  const close = () => host.remove();

  /** Highlights a button without focusing it, so that the field keeps its focus and selection. */
  const activate = (wanted: Element | undefined) => {
    for (const button of buttons()) button.toggleAttribute('data-active', button === wanted);
  };
  const choose = (button: HTMLButtonElement | undefined) => {
    const item = ITEMS[Number(button?.dataset.id)];
    close();
    if (item) socket.send({ kind: 'text', action: item.action });
  };

  const open = (field: TextField, x: number, y: number) => {
    field.focus({ preventScroll: true });
    hideTouchHandles(field);
    const entries = ITEMS.map(({ action, ...item }, id) =>
      drawEntry({ ...item, id: canDo(action, field) ? id : undefined }),
    );
    const menu = createElement('div', { role: 'menu' }, ...entries);
    root.replaceChildren(createElement('style', {}, style), menu);
    document.documentElement.append(host);
    host.showPopover();
    const { width, height } = menu.getBoundingClientRect();
    host.style.left = `${Math.max(MARGIN, Math.min(x, innerWidth - width - MARGIN))}px`;
    host.style.top = `${y + height + MARGIN > innerHeight ? Math.max(MARGIN, y - height) : y}px`;
  };

  // A tap on selected text also triggers `contextmenu`, but only a long press should open the menu.
  let isPressed = false;
  const onMouseButton = ({ type, button }: MouseEvent) => {
    isPressed = type === 'mousedown' && button === 0;
  };
  for (const name of ['mousedown', 'mouseup'] as const) addEventListener(name, onMouseButton, CAPTURE);

  addEventListener('contextmenu', (event) => {
    close();
    if (isPressed && event.button === -1) return event.preventDefault();
    const field = event.target instanceof Element && event.target.closest<HTMLElement>(TEXT_FIELDS);
    if (field && !event.defaultPrevented) open(field, event.clientX, event.clientY);
    event.preventDefault();
  });

  const onKeyDown = (event: KeyboardEvent) => {
    if (!host.isConnected) return;
    const { length } = buttons();
    const active = findActive();
    if (event.key === 'ArrowDown') activate(buttons()[(active + 1) % length]);
    else if (event.key === 'ArrowUp') activate(buttons().at(active <= 0 ? -1 : active - 1));
    else if (event.key === 'Enter' && active >= 0) choose(buttons()[active]);
    else if (event.key === 'Escape' || event.key === 'Tab') close();
    else return close(); // and let the key do what it usually does
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', onKeyDown, CAPTURE);

  const buttonAt = ({ target }: Event) =>
    (target instanceof Element && target.closest<HTMLButtonElement>('button:enabled')) || undefined;
  root.addEventListener('mousedown', (event) => event.preventDefault()); // or the field would lose the focus
  root.addEventListener('pointermove', (event) => activate(buttonAt(event)));
  root.addEventListener('click', (event) => {
    const button = buttonAt(event);
    if (button) choose(button);
  });
  // A dialog would treat a click in the menu as a click outside the dialog.
  for (const name of ['pointerdown', 'click']) host.addEventListener(name, (event) => event.stopPropagation());
  const closeFromOutside = ({ target }: Event) => {
    if (target !== host) close();
  };
  for (const name of ['pointerdown', 'wheel']) addEventListener(name, closeFromOutside, { ...CAPTURE, passive: true });
  addEventListener('blur', closeFromOutside); // of the window
}
