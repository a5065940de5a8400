import { type MouseEvent, useState } from 'react';

/** Finds the item that a shared context menu was opened for, by the `data-index` of the element around it. */
export function useMenuItem<Item>(items: readonly Item[]) {
  const [item, setItem] = useState<Item | null>(null);
  const chooseItem = (event: MouseEvent) => {
    const element = event.target instanceof Element && event.target.closest<HTMLElement>('[data-index]');
    const chosen = element ? items[Number(element.dataset.index)] : undefined;
    if (chosen) setItem(chosen);
    else event.preventDefault();
  };
  return { item, chooseItem };
}
