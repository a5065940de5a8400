const CONTROLS = 'a, button, input, label, select, textarea, [role], [tabindex]';

/**
 * Many people click twice to choose or open something. The first click may bring something else under the pointer, such
 * as another picture or what stood behind a dialog: the second isn't meant for it. Call it once; it gives what ends it.
 */
export function ignoreStrayClicks(): () => void {
  let meant: Element | null = null;
  let isStray = false;
  const press = ({ target, detail }: MouseEvent) => {
    const control = target instanceof Element ? target.closest(CONTROLS) : null;
    if (detail === 1) meant = control;
    isStray = control !== meant;
  };
  const click = (event: MouseEvent) => {
    if (!isStray || event.detail === 0) return; // those by key have no count
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('mousedown', press, { capture: true });
  window.addEventListener('click', click, { capture: true });
  return () => {
    window.removeEventListener('mousedown', press, { capture: true });
    window.removeEventListener('click', click, { capture: true });
  };
}
