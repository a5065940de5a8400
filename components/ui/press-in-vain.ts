/**
 * Who presses a button in vain, and goes on, doesn't read what it has become meanwhile, or what has taken its place. So the
 * page remembers the last such press.
 */

/** Presses that follow each other so fast are one row. */
const ROW_MS = 1000;
/** The hand doesn't keep still. */
const SHAKE_PX = 12;

let last: { readonly press: MouseEvent; readonly button: Element } | null = null;

export function notePressInVain(press: MouseEvent, button: Element): void {
  last = { press, button };
}

/** On the same button, or on the same spot. Presses by key have no spot. */
export function followsPressInVain({ timeStamp, detail, clientX, clientY }: MouseEvent, button: Element): boolean {
  if (!last || timeStamp - last.press.timeStamp >= ROW_MS) return false;
  const distance = Math.hypot(clientX - last.press.clientX, clientY - last.press.clientY);
  return button === last.button || (detail > 0 && distance <= SHAKE_PX);
}

// What is disabled hears no press, but what it lies in does. What lies over it, such as a dialog, hears its own.
window.addEventListener(
  'pointerdown',
  (press) => {
    const met = Array.from((press.target as Element).querySelectorAll('button:disabled')).find((button) => {
      const { left, right, top, bottom } = button.getBoundingClientRect();
      return press.clientX >= left && press.clientX <= right && press.clientY >= top && press.clientY <= bottom;
    });
    if (met) notePressInVain(press, met);
  },
  { capture: true },
);
