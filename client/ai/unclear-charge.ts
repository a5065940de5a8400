import { create } from 'zustand';
import { onSessionUserLeave } from '@/stores/session';

/**
 * The possible cost of an order whose response was lost, in hundredths of a credit. Repeating that order is free, so it
 * must reach the service even if the balance is now too low.
 */
export const useUnclearCharge = create<number>()(() => 0);

onSessionUserLeave(() => useUnclearCharge.setState(0));

/** Whether a known balance is too low for an order, even with the unclear charge added. */
export const isTooLow = (balance: number | null, cost: number, unclearCharge = useUnclearCharge.getState()): boolean =>
  balance !== null && balance + unclearCharge < cost;
