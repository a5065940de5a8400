import { useEffect, useState } from 'react';

/** Enough time to read what a button has become, and to press it on purpose. */
const COOLDOWN_MS = 1000;
/** Presses within this distance count as presses at the same place because hands aren't steady. */
const SHAKE_PX = 12;

/** The last press of the pointer; null after `COOLDOWN_MS`. */
let recent: MouseEvent | null = null;
/** Whether that press followed another one at the same place, whatever element was there. */
let goesOn = false;

window.addEventListener(
  'pointerdown',
  (press) => {
    goesOn = recent !== null && Math.hypot(press.clientX - recent.clientX, press.clientY - recent.clientY) <= SHAKE_PX;
    recent = press;
    setTimeout(() => {
      if (recent === press) recent = null;
    }, COOLDOWN_MS);
  },
  { capture: true },
);

/**
 * For a button that may do, or cost, something else at the second press. It is visibly disabled for a moment after each
 * press and after `busy`, and ignores presses that continue clicks on the element that was there before.
 */
export function useCooldown(isUsed: boolean, isBusy: boolean) {
  const [cooldownStart, setCooldownStart] = useState<MouseEvent | 'work' | null>(null);
  if (isUsed && isBusy && cooldownStart !== 'work') setCooldownStart('work');
  useEffect(() => {
    if (isBusy || !cooldownStart) return;
    const timer = setTimeout(() => setCooldownStart(null), COOLDOWN_MS);
    return () => clearTimeout(timer);
  }, [isBusy, cooldownStart]);
  /** Returns whether the press counts. Key presses have no position. */
  const takePress = (press: MouseEvent): boolean => {
    if (isUsed) setCooldownStart(press);
    return !cooldownStart && !(isUsed && press.detail > 0 && goesOn);
  };
  return { isCoolingDown: cooldownStart !== null && !isBusy, takePress };
}
