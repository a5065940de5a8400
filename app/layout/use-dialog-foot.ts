import { type RefObject, useLayoutEffect } from 'react';

const OPEN_FEET = ['dialog', 'alertdialog']
  .map((role) => `[role="${role}"][data-state="open"] [data-dialog-foot]`)
  .join();

/**
 * Tells the toasts' corner, as `--dialog-foot`, how far the foot of the open dialog reaches up there: its buttons are
 * pressed next. By their place in the page, dialogs can't be anchors of what stands beside them.
 */
export function useDialogFoot(corner: RefObject<HTMLElement | null>, hasToast: boolean): void {
  useLayoutEffect(() => {
    if (!hasToast) return;
    const measure = () => {
      const { current } = corner;
      const feet = Array.from(document.querySelectorAll(OPEN_FEET), (one) => one.getBoundingClientRect());
      const foot = feet.findLast(({ width }) => width > 0); // Other tabs have theirs, too.
      const isBelow = current && foot && foot.right > current.getBoundingClientRect().left;
      current?.style.setProperty('--dialog-foot', isBelow ? `${innerHeight - foot.top}px` : '0px');
    };
    measure();
    // Dialogs open and close as children of the body.
    const dialogs = new MutationObserver(measure);
    dialogs.observe(document.body, { childList: true });
    window.addEventListener('resize', measure);
    return () => {
      dialogs.disconnect();
      window.removeEventListener('resize', measure);
    };
  }, [corner, hasToast]);
}
