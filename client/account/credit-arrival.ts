// Announces purchased credits, so that the balance is updated and the dialogs that sell credits can close.
import { useCreditsStore } from '@/stores/credits';
import { captureAccount } from './account-scope';

type Listener = (balance: number) => void;

const listeners = new Set<Listener>();

/** Returns a function that removes the listener. Balances are in hundredths of a credit. */
export function onCreditsArrive(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Loads the balance when the service hasn't sent it with the payment. */
export async function updateBalanceAfterPayment(balance: number | null): Promise<void> {
  const { isCurrent } = captureAccount();
  const store = useCreditsStore.getState();
  store.invalidate();
  if (balance === null) await store.fetchBalance();
  else store.setBalance(balance);
  if (!isCurrent()) return;
  const newBalance = useCreditsStore.getState().balance ?? 0;
  for (const listener of [...listeners]) listener(newBalance);
}
