import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';

/**
 * A button that its own press disables would lose the focus to the page, and the keyboard its place. Who pressed it by
 * key keeps the focus: until it goes elsewhere, the button is only called disabled and has to ignore presses.
 */
export function useHeldFocus(isDisabled: boolean) {
  const pressed = useRef<HTMLElement | null>(null);
  const [isHeld, setHeld] = useState(false);

  // Before the page looks whether what has the focus may keep it.
  useLayoutEffect(() => {
    const button = pressed.current;
    if (!isDisabled || !button || document.activeElement !== button) return;
    setHeld(true);
    const letGo = () => setHeld(false);
    button.addEventListener('blur', letGo);
    return () => {
      button.removeEventListener('blur', letGo);
      letGo();
    };
  }, [isDisabled]);

  /** Clicks by key have no count. */
  const notePress = ({ detail, currentTarget }: MouseEvent<HTMLElement>) => {
    pressed.current = detail === 0 ? currentTarget : null;
  };
  return { isHeld, notePress };
}
