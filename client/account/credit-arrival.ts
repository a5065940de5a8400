// Bought credits have arrived: the balance shows them, and the dialogs that sold them may close.
import { useCreditsStore } from '@/stores/credits';
import { captureAccount } from './account-scope';

type Listener = (balance: number) => void;

const listeners = new Set<Listener>();

/** Gives what ends it. Balances are in hundredths of a credit. */
export function onCreditsArrive(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Reads the balance when the service hasn't told it with the payment. */
export async function takeArrivedCredits(balance: number | null): Promise<void> {
  const { isCurrent } = captureAccount();
  const store = useCreditsStore.getState();
  store.invalidate();
  if (balance === null) await store.fetchBalance();
  else store.setBalance(balance);
  if (!isCurrent()) return;
  const newBalance = useCreditsStore.getState().balance ?? 0;
  for (const listener of [...listeners]) listener(newBalance);
}
