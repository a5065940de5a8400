import { type FocusEvent, type KeyboardEvent, useRef } from 'react';

/** For options with the role "radio": the arrow keys also choose the next one. The toolkit only moves the focus. */
export function useArrowSelection() {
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
