import { type RefObject, useLayoutEffect } from 'react';

const OPEN_FOOTERS = ['dialog', 'alertdialog']
  .map((role) => `[role="${role}"][data-state="open"] [data-dialog-foot]`)
  .join();

/**
 * Sets `--dialog-foot` on the toasts' corner to the height that the footer of the open dialog reaches there, so that
 * toasts don't cover its buttons. Due to their place in the document, dialogs can't be CSS anchors for the toasts.
 */
export function useDialogFoot(corner: RefObject<HTMLElement | null>, hasToast: boolean): void {
  useLayoutEffect(() => {
    if (!hasToast) return;
    const measure = () => {
      const { current } = corner;
      const footers = Array.from(document.querySelectorAll(OPEN_FOOTERS), (element) => element.getBoundingClientRect());
      const footer = footers.findLast(({ width }) => width > 0); // Footers in hidden tabs have no width.
      const isBelow = current && footer && footer.right > current.getBoundingClientRect().left;
      current?.style.setProperty('--dialog-foot', isBelow ? `${innerHeight - footer.top}px` : '0px');
    };
    measure();
    // Dialogs are added to and removed from the body.
    const dialogs = new MutationObserver(measure);
    dialogs.observe(document.body, { childList: true });
    window.addEventListener('resize', measure);
    return () => {
      dialogs.disconnect();
      window.removeEventListener('resize', measure);
    };
  }, [corner, hasToast]);
}
