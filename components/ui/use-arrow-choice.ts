import { type FocusEvent, type KeyboardEvent, useRef } from 'react';

/**
 * For groups whose options say "radio": as with radio buttons, the arrow keys lead to the next option and choose it. The
 * toolkit only leads there.
 */
export function useArrowChoice() {
  const isArrow = useRef(false);
  return {
    onKeyDown: ({ key }: KeyboardEvent) => {
      isArrow.current = key.startsWith('Arrow') || key === 'Home' || key === 'End';
    },
    onPointerDown: () => {
      isArrow.current = false;
    },
    onFocus: ({ target }: FocusEvent<HTMLElement>) => {
      if (isArrow.current) target.click();
      isArrow.current = false;
    },
  };
}
