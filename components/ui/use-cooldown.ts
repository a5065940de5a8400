import { useEffect, useState } from 'react';

/** Enough time to read a button's new label before pressing it again. */
const COOLDOWN_MS = 1000;
/** Presses within this distance count as presses at the same place because the pointer is rarely still. */
const SAME_PLACE_PX = 12;

/** The last press of the pointer; null after `COOLDOWN_MS`. */
let lastPress: MouseEvent | null = null;
/** Whether `lastPress` followed another press at the same place, even if it was on another element. */
let isRepeatedPress = false;

window.addEventListener(
  'pointerdown',
  (press) => {
    isRepeatedPress =
      lastPress !== null &&
      Math.hypot(press.clientX - lastPress.clientX, press.clientY - lastPress.clientY) <= SAME_PLACE_PX;
    lastPress = press;
    setTimeout(() => {
      if (lastPress === press) lastPress = null;
    }, COOLDOWN_MS);
  },
  { capture: true },
);

/**
 * For a button that may do, or cost, something else at the second press. It is visibly disabled for a moment after each
 * press and after `busy`, and ignores presses that continue clicks on the element that was there before.
 */
export function useCooldown(isEnabled: boolean, isBusy: boolean) {
  const [cooldownStart, setCooldownStart] = useState<MouseEvent | 'work' | null>(null);
  if (isEnabled && isBusy && cooldownStart !== 'work') setCooldownStart('work');
  useEffect(() => {
    if (isBusy || !cooldownStart) return;
    const timer = setTimeout(() => setCooldownStart(null), COOLDOWN_MS);
    return () => clearTimeout(timer);
  }, [isBusy, cooldownStart]);
  /** Returns whether the press counts. Key presses have no position. */
  const acceptPress = (press: MouseEvent): boolean => {
    if (isEnabled) setCooldownStart(press);
    return !cooldownStart && !(isEnabled && press.detail > 0 && isRepeatedPress);
  };
  return { isCoolingDown: cooldownStart !== null && !isBusy, acceptPress };
}
