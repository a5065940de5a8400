import { isTooLow, useUnclearCharge } from '@/client/ai/unclear-charge';
import { useCreditsStore } from '@/stores/credits';

/** Whether the balance is known to be too low for `cost`, which is in hundredths of a credit. */
export function useIsBalanceTooLow(cost: number): boolean {
  const unclearCharge = useUnclearCharge();
  return useCreditsStore(({ balance }) => isTooLow(balance, cost, unclearCharge));
}
