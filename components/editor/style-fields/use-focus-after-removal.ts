import { type RefObject, useEffect, useRef } from 'react';
import { returnFocus } from '@/components/ui';

/**
 * What is removed takes the button along that had the focus: the chosen row of the list gets it then. Gives the function
 * to call before a removal.
 */
export function useFocusAfterRemoval(list: RefObject<HTMLElement | null>, items: readonly unknown[]): () => void {
  const isRemoving = useRef(false);
  useEffect(() => {
    const row = isRemoving.current && list.current?.querySelector<HTMLElement>('[aria-pressed="true"]');
    isRemoving.current = false;
    if (row && items.length > 0 && document.activeElement === document.body) returnFocus(row);
  }, [items, list]);
  return () => {
    isRemoving.current = true;
  };
}
