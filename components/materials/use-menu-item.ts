import { type MouseEvent, useState } from 'react';

/** Of which image a context menu speaks that belongs to many: each stands in an element with its `data-index`. */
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
