/**
 * Who presses a button in vain, and goes on, doesn't read what it has become meanwhile, or what has taken its place. So the
 * page remembers the last such press.
 */

/** Presses that follow each other so fast are one row. */
const ROW_MS = 1000;
/** The hand doesn't keep still. */
const SHAKE_PX = 12;

let last: { readonly press: MouseEvent; readonly button: Element } | null = null;

/** Clicks by key have no place. */
const isByKey = ({ type, detail }: MouseEvent): boolean => type === 'click' && detail === 0;

const isNear = (one: MouseEvent, other: MouseEvent): boolean =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) <= SHAKE_PX;

export function notePressInVain(press: MouseEvent, button: Element): void {
  last = { press, button };
}

/** On the same button or, by hand, on the same spot. */
export function followsPressInVain(press: MouseEvent, button: Element): boolean {
  if (!last || press.timeStamp - last.press.timeStamp >= ROW_MS || isByKey(press) !== isByKey(last.press)) return false;
  return button === last.button || (!isByKey(press) && isNear(press, last.press));
}

window.addEventListener(
  'pointerdown',
  (press) => {
    const target = press.target as Element;
    // Whoever has pressed something else has looked.
    if (last && !last.button.contains(target) && !isNear(press, last.press)) last = null;
    // What is disabled hears no press, but what it lies in does. What lies over it, such as a dialog, hears its own.
    const met = Array.from(target.querySelectorAll('button:disabled')).find((button) => {
      const { left, right, top, bottom } = button.getBoundingClientRect();
      return press.clientX >= left && press.clientX <= right && press.clientY >= top && press.clientY <= bottom;
    });
    if (met) notePressInVain(press, met);
  },
  { capture: true },
);
