import { captureAccount } from '@/client/account/account-scope';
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
  if (balance === null) onUnknown();
  else if (balance < cost) onTooLow();
  return balance !== null && balance >= cost;
}
