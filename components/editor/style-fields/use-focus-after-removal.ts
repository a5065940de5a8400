import { type RefObject, useEffect, useRef } from 'react';
import { returnFocus } from '@/components/ui';

/**
 * Moves the focus to the list's selected row when a removal takes away the focused button. Returns a function to call
 * before each removal.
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
