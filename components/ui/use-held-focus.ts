import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';

/**
 * Lets a button keep the focus when a key press disables it, because keyboard users would otherwise lose their place.
 * Until the button is blurred, `isHeld` is true: the button must only look disabled, and ignore presses.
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
