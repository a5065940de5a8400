import { type FocusEvent, type KeyboardEvent, useState } from 'react';

/** Marks the items that the arrow keys move to. Its value is the item's index. */
const INDEX_ATTRIBUTE = 'data-index';

const getIndex = (target: EventTarget) =>
  target instanceof Element ? Number(target.getAttribute(INDEX_ATTRIBUTE) ?? Number.NaN) : Number.NaN;

/**
 * Moves the focus with the arrow keys through a list whose items have `data-index`. Tab reaches only the item that had
 * the focus last: `tabStop` is its index.
 */
export function useArrowNavigation(
  count: number,
  [previousKey, nextKey]: readonly [previousKey: string, nextKey: string],
) {
  const [active, setActive] = useState(0);
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const index = getIndex(event.target);
    const steps: Readonly<Record<string, number>> = {
      [previousKey]: index - 1,
      [nextKey]: index + 1,
      Home: 0,
      End: count - 1,
    };
    const target = steps[event.key];
    if (target === undefined || Number.isNaN(index)) return;
    event.preventDefault();
    event.currentTarget.querySelector<HTMLElement>(`[${INDEX_ATTRIBUTE}="${target}"]`)?.focus();
  };
  const onFocus = ({ target }: FocusEvent) => {
    const index = getIndex(target);
    if (!Number.isNaN(index)) setActive(index);
  };
  return { tabStop: Math.min(active, Math.max(0, count - 1)), listProps: { onKeyDown, onFocus } };
}
