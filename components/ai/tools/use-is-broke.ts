import { isTooLow, useUnclearCharge } from '@/client/ai/unclear-charge';
import { useCreditsStore } from '@/stores/credits';

/** Whether the signed-in user needs more credits first, as far as it is known. The cost is in hundredths of a credit. */
export function useIsBroke(cost: number): boolean {
  const unclearCharge = useUnclearCharge();
  return useCreditsStore(({ balance }) => isTooLow(balance, cost, unclearCharge));
}
