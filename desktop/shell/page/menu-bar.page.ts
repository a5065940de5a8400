// The application's menu bar. The engine's windows have none, so the page draws it while it is open. Alt or F10 opens
// it. The rest of the page doesn't notice, and gets the focus back afterwards.
import style from './menu-bar.css?inline';
import type { Menu, MenuEntry } from './protocol';
import type { PageSocket } from './socket.page';

export interface MenuBar {
  /** Called with the host's response to `menu-wanted`. */
  open(menus: readonly Menu[]): void;
}

/** Listeners with this option run before the page's own. */
const CAPTURE = { capture: true };

export function offerMenuBar(socket: PageSocket): MenuBar {
  const host = createElement('div', { popover: 'manual' });
  const root = host.attachShadow({ mode: 'open' });
  let focusedBefore: Element | null = null;

  const close = () => {
    if (!host.isConnected) return;
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
    host.remove();
  };
  const toggle = () => {
    if (host.isConnected) close();
    else socket.send({ kind: 'menu-wanted' });
  };
  onAltAlone(toggle);

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, repeat } = event;
    const hasModifier = event.altKey || event.ctrlKey || event.metaKey || event.shiftKey;
    const item = root.querySelector<HTMLButtonElement>('[data-id]:focus');
    if (key === 'F10' && !hasModifier && !repeat) toggle();
    else if (!host.isConnected || key === 'Alt') return;
    else if (hasModifier) {
      close();
      if (!event.altKey) return; // the shortcuts of page and host still work
      // With sticky keys, Alt applies to the next key, which was meant for the element that has the focus again.
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', event));
    } else if (key === 'Escape' || key === 'Tab') close();
    else if (item && (key === 'Enter' || key === ' ')) item.click();
    else focusButton(root, findNext(root, key));
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', onKeyDown, CAPTURE);

  root.addEventListener('mousedown', (event) => event.preventDefault()); // keeps the page's selection
  root.addEventListener('pointermove', ({ target }) => focusButton(root, buttonAt(target)));
  root.addEventListener('click', ({ target }) => {
    const id = buttonAt(target)?.dataset.id;
    if (id === undefined) return;
    close(); // first, because the item may apply to the element that had the focus
    socket.send({ kind: 'menu-chosen', id: Number(id) });
  });

  const closeFromOutside = ({ target }: Event) => {
    if (target !== host) close();
  };
  addEventListener('pointerdown', closeFromOutside, CAPTURE);
  addEventListener('blur', closeFromOutside); // of the window

  // Focus changes are hidden from the page: a dialog would take the focus back or close, and a field would react as if
  // the user had left it.
  const hideFocus = (event: FocusEvent) => {
    if (event.target === host || event.relatedTarget === host) event.stopImmediatePropagation();
  };
  for (const name of ['focus', 'blur', 'focusin', 'focusout'] as const) addEventListener(name, hideFocus, CAPTURE);
  for (const name of ['pointerdown', 'click']) host.addEventListener(name, (event) => event.stopPropagation());

  return {
    open(menus) {
      if (host.isConnected) return;
      focusedBefore = document.activeElement;
      root.replaceChildren(createElement('style', {}, style), drawBar(menus));
      document.documentElement.append(host);
      host.showPopover();
      focusButton(root, root.querySelector('button'));
    },
  };
}

/** Runs a callback when Alt is pressed alone: without another key or a click, and not to switch or move windows. */
function onAltAlone(run: () => void): void {
  let boundsBefore: string | null = null;
  const getWindowBounds = () => [screenX, screenY, outerWidth, outerHeight].join();
  const reset = () => {
    boundsBefore = null;
  };
  const onDown = ({ key, repeat, ctrlKey, metaKey, shiftKey }: KeyboardEvent) => {
    if (key !== 'Alt' || ctrlKey || metaKey || shiftKey) reset();
    else if (!repeat) boundsBefore = getWindowBounds();
  };
  const onUp = (event: KeyboardEvent) => {
    if (event.key !== 'Alt' || boundsBefore !== getWindowBounds()) return;
    reset();
    event.preventDefault();
    run();
  };
  addEventListener('keydown', onDown, CAPTURE);
  addEventListener('keyup', onUp, CAPTURE);
  addEventListener('pointerdown', reset, CAPTURE);
  addEventListener('wheel', reset, { capture: true, passive: true });
  addEventListener('blur', reset);
}

// ------------------------------------------------------------------ navigation

const buttonAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLButtonElement>('button:enabled') : null;

const titlesOf = (root: ShadowRoot) => [...root.querySelectorAll<HTMLButtonElement>('[aria-haspopup]')];

/** Focuses a title or an item, and opens its menu. */
function focusButton(root: ShadowRoot, button: HTMLButtonElement | null | undefined): void {
  if (!button) return;
  button.focus();
  for (const title of titlesOf(root)) {
    title.setAttribute('aria-expanded', String(title.parentElement === button.closest('[role=none]')));
  }
}

/** Returns the next button for a key: a title of the bar, or an item of the open menu. */
function findNext(root: ShadowRoot, key: string): HTMLButtonElement | undefined {
  const titles = titlesOf(root);
  const title = titles.findIndex(({ ariaExpanded }) => ariaExpanded === 'true');
  const items = [...root.querySelectorAll<HTMLButtonElement>('[aria-expanded=true] + [role=menu] > :enabled')];
  const item = items.findIndex((button) => button.matches(':focus')); // -1 when a title has the focus
  switch (key) {
    case 'ArrowRight':
      return titles[(title + 1) % titles.length];
    case 'ArrowLeft':
      return titles.at(title - 1);
    case 'ArrowDown':
    case 'Enter':
    case ' ':
      return items[(item + 1) % items.length];
    case 'ArrowUp':
      return items.at(Math.max(item - 1, -1));
    case 'Home':
      return items[0];
    case 'End':
      return items.at(-1);
  }
}

// ------------------------------------------------------------------ elements

export function createElement(
  name: string,
  attributes: Readonly<Record<string, string>>,
  ...content: (Node | string)[]
) {
  const element = document.createElement(name);
  for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value);
  element.append(...content);
  return element;
}

const drawBar = (menus: readonly Menu[]) =>
  createElement(
    'div',
    { role: 'menubar' },
    ...menus.map(({ label, entries }) =>
      createElement(
        'div',
        { role: 'none' },
        createElement('button', { role: 'menuitem', 'aria-haspopup': 'menu' }, label),
        createElement('div', { role: 'menu', 'aria-label': label }, ...entries.map(drawEntry)),
      ),
    ),
  );

export function drawEntry(entry: MenuEntry): Node {
  if (entry === 'separator') return createElement('hr', {});
  const { label, shortcut = '', id } = entry;
  const state: Record<string, string> = id === undefined ? { disabled: '' } : { 'data-id': String(id) };
  const keys = createElement('kbd', { 'aria-hidden': 'true' }, shortcut);
  return createElement('button', { role: 'menuitem', ...state }, label, keys);
}
