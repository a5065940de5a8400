import { type RefObject, useLayoutEffect } from 'react';

const OPEN_FEET = ['dialog', 'alertdialog']
  .map((role) => `[role="${role}"][data-state="open"] [data-dialog-foot]`)
  .join();

/**
 * Sets `--dialog-foot` on the toasts' corner to the height that the foot of the open dialog reaches there, so that
 * toasts don't cover its buttons. Due to their place in the document, dialogs can't be CSS anchors for the toasts.
 */
export function useDialogFoot(corner: RefObject<HTMLElement | null>, hasToast: boolean): void {
  useLayoutEffect(() => {
    if (!hasToast) return;
    const measure = () => {
      const { current } = corner;
      const feet = Array.from(document.querySelectorAll(OPEN_FEET), (element) => element.getBoundingClientRect());
      const foot = feet.findLast(({ width }) => width > 0); // Feet in hidden tabs have no width.
      const isBelow = current && foot && foot.right > current.getBoundingClientRect().left;
      current?.style.setProperty('--dialog-foot', isBelow ? `${innerHeight - foot.top}px` : '0px');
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
