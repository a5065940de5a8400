const CONTROLS = 'a, button, input, label, select, textarea, [role], [tabindex]';

/**
 * Many people click twice to choose or open something. The first click may bring something else under the pointer, such
 * as another picture or what stood behind a dialog: the second isn't meant for it. Whoever goes on clicking means what comes.
 * Call it once; it gives what ends it.
 */
export function ignoreStrayClicks(): () => void {
  let meant: Element | null = null;
  let isStray = false;
  const press = ({ target, detail }: MouseEvent) => {
    const control = target instanceof Element ? target.closest(CONTROLS) : null;
    if (detail === 1) meant = control;
    isStray = detail === 2 && !isSameCommand(control, meant);
  };
  const click = (event: MouseEvent) => {
    if (!isStray || event.detail < 2) return; // by key: 0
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

/** Whoever empties a list by quick clicks means each bin that moves up, and it looks like the one before. */
const isSameCommand = (control: Element | null, meant: Element | null) =>
  control === meant || control?.innerHTML === meant?.innerHTML;
