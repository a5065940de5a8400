import { type MouseEvent, useState } from 'react';

/** Finds the item that a shared context menu was opened for, by the `data-index` of the element around it. */
export function useMenuItem<Item>(items: readonly Item[]) {
  const [item, setItem] = useState<Item | null>(null);
  const chooseItem = (event: MouseEvent) => {
    const place = event.target instanceof Element && event.target.closest<HTMLElement>('[data-index]');
    const chosen = place ? items[Number(place.dataset.index)] : undefined;
    if (chosen) setItem(chosen);
    else event.preventDefault();
  };
  return { item, chooseItem };
}
