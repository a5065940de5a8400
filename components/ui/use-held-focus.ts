import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';

/**
 * A button that is disabled by its own press would lose the focus, and a keyboard user their place. After a press by
 * key, it keeps the focus: until blur, `isHeld` is true, and the button only looks disabled and must ignore presses.
 */
export function useHeldFocus(isDisabled: boolean) {
  const pressed = useRef<HTMLElement | null>(null);
  const [isHeld, setHeld] = useState(false);

  // A layout effect because the browser blurs disabled elements when it next renders.
  useLayoutEffect(() => {
    const button = pressed.current;
    if (!isDisabled || !button || document.activeElement !== button) return;
    setHeld(true);
    const release = () => setHeld(false);
    button.addEventListener('blur', release);
    return () => {
      button.removeEventListener('blur', release);
      release();
    };
  }, [isDisabled]);

  /** The `detail` of a click is 0 when it was made with the keyboard. */
  const notePress = ({ detail, currentTarget }: MouseEvent<HTMLElement>) => {
    pressed.current = detail === 0 ? currentTarget : null;
  };
  return { isHeld, notePress };
}
