import { captureAccount } from '@/client/account/account-scope';
import { isTooLow, useUnclearCharge } from '@/client/ai/unclear-charge';
import { useCreditsStore } from '@/stores/credits';

interface BalanceAnswers {
  readonly onTooLow: () => void;
  readonly onUnknown: () => void;
}

/** Asks for the balance anew: another device may have spent it. The cost is in hundredths of a credit. */
export async function canPay(cost: number, { onTooLow, onUnknown }: BalanceAnswers): Promise<boolean> {
  const { isCurrent } = captureAccount();
  await useCreditsStore.getState().fetchBalance();
  if (!isCurrent()) return false;
  const { balance } = useCreditsStore.getState();
  const isShort = isTooLow(balance, cost);
  if (balance === null) onUnknown();
  else if (isShort) onTooLow();
  return balance !== null && !isShort;
}

/** Whether the signed-in user needs more credits first, as far as it is known. */
export function useIsBroke(cost: number): boolean {
  const unclearCharge = useUnclearCharge();
  return useCreditsStore(({ balance }) => isTooLow(balance, cost, unclearCharge));
}
