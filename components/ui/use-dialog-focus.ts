import { useRef } from 'react';

type FocusHandler = (event: Event) => void;

interface FocusHandlers {
  readonly onOpenAutoFocus?: FocusHandler;
  readonly onCloseAutoFocus?: FocusHandler;
}

/**
 * Keeps the keyboard where the user is when a dialog opens and closes. The toolkit does so only for dialogs with a
 * trigger of their own; most of ours are opened by a flag.
 */
export function useDialogFocus({ onOpenAutoFocus, onCloseAutoFocus }: FocusHandlers) {
  const origin = useRef<Element | null>(null);
  return {
    onOpenAutoFocus: (event: Event) => {
      origin.current = findLastingElement(document.activeElement);
      onOpenAutoFocus?.(event);
      if (event.defaultPrevented) beginTabbingAt(event.currentTarget);
    },
    onCloseAutoFocus: (event: Event) => {
      onCloseAutoFocus?.(event);
      const { current } = origin;
      if (event.defaultPrevented || !(current instanceof HTMLElement) || !current.isConnected) return;
      event.preventDefault();
      current.focus({ preventScroll: true });
    },
  };
}

/** A menu is gone when the dialog closes that it has opened; its button is still there. */
function findLastingElement(element: Element | null): Element | null {
  const menuButton = element?.closest('[role=menu]')?.getAttribute('aria-labelledby');
  return menuButton ? findLastingElement(document.getElementById(menuButton)) : element;
}

/** Where nothing in a dialog takes the focus, the first Tab would lead to the page behind it. */
function beginTabbingAt(panel: EventTarget | null): void {
  if (!(panel instanceof HTMLElement) || panel.contains(document.activeElement)) return;
  panel.focus({ preventScroll: true });
  panel.blur();
}
