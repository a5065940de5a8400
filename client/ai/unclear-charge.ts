import { create } from 'zustand';
import { onSessionUserLeave } from '@/stores/session';

/**
 * What an order whose answer was lost may have cost, in hundredths of a credit. Who asks for it again pays nothing more,
 * and has to get as far as the service with a balance that no longer suffices.
 */
export const useUnclearCharge = create<number>()(() => 0);

onSessionUserLeave(() => useUnclearCharge.setState(0));

/** Whether a balance, if it is known, lacks what the next order may take. */
export const isTooLow = (balance: number | null, cost: number, unclearCharge = useUnclearCharge.getState()): boolean =>
  balance !== null && balance + unclearCharge < cost;
