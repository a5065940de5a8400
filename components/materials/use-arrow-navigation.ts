import { type FocusEvent, type KeyboardEvent, useState } from 'react';

/** Marks the items that the arrow keys move to. Its value is the item's index. */
const PLACE = 'data-index';

const getPlace = (target: EventTarget) =>
  target instanceof Element ? Number(target.getAttribute(PLACE) ?? Number.NaN) : Number.NaN;

/**
 * Moves the focus with the arrow keys through a list whose items have `data-index`. Tab reaches only the item that had
 * the focus last: `tabStop` is its index.
 */
export function useArrowNavigation(count: number, [back, on]: readonly [back: string, on: string]) {
  const [active, setActive] = useState(0);
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const place = getPlace(event.target);
    const steps: Readonly<Record<string, number>> = { [back]: place - 1, [on]: place + 1, Home: 0, End: count - 1 };
    const wanted = steps[event.key];
    if (wanted === undefined || Number.isNaN(place)) return;
    event.preventDefault();
    event.currentTarget.querySelector<HTMLElement>(`[${PLACE}="${wanted}"]`)?.focus();
  };
  const onFocus = ({ target }: FocusEvent) => {
    const place = getPlace(target);
    if (!Number.isNaN(place)) setActive(place);
  };
  return { tabStop: Math.min(active, Math.max(0, count - 1)), listProps: { onKeyDown, onFocus } };
}
