// Follows a payment in a popup, whatever the page shows in the meantime, until the user signs out.
import { create } from 'zustand';
import { captureAccount } from '@/client/account/account-scope';
import { awaitPayment, type PaymentOutcome } from '@/client/account/await-payment';
import { updateBalanceAfterPayment } from '@/client/account/credit-arrival';
import { verifyPurchase } from '@/client/account/verify-purchase';
import { retryUntilDone } from '@/client/ai/retry-until-done';
import { onSessionUserLeave } from '@/stores/session';
import { openCheckoutPopup, type PopupOrder, readSuccessMessage, watchClosing } from './popup-checkout';

const MAX_RETRIES = 10;
/** Most users who close the popup haven't paid, and want to continue soon. */
const MAX_RETRIES_AFTER_CLOSING = 3;

interface PopupPaymentState {
  /** The checkout in progress. There is only one at a time, so that the user can't pay twice by mistake. */
  readonly checkoutId: string | null;
  /** Why the last checkout ended without a payment, otherwise null. */
  readonly failure: Exclude<PaymentOutcome['status'], 'paid'> | null;
}

const START: PopupPaymentState = { checkoutId: null, failure: null };

export const usePopupPayment = create<PopupPaymentState>()(() => START);

let followController: AbortController | null = null;
let stopWatching = () => {};

onSessionUserLeave(() => {
  stopFollowing();
  usePopupPayment.setState(START);
});

// The success page notifies the page that opened the popup, even if that page has been reloaded since.
window.addEventListener('message', (event) => {
  const paidId = readSuccessMessage(event);
  const { checkoutId } = usePopupPayment.getState();
  if (paidId && (checkoutId ?? paidId) === paidId) void followPayment(paidId, false);
});

function stopFollowing(): void {
  stopWatching();
  followController?.abort();
}

/** Returns false when the browser blocks the popup. */
export function startPopupPayment(checkoutId: string, order: PopupOrder): boolean {
  const popup = openCheckoutPopup(checkoutId, order);
  if (!popup) return false;
  stopFollowing();
  usePopupPayment.setState({ checkoutId, failure: null });
  // The checkout may be paid even so: the popup can be closed before its success page has sent the message.
  stopWatching = watchClosing(popup, () => void followPayment(checkoutId, true));
  return true;
}

async function followPayment(checkoutId: string, isWindowClosed: boolean): Promise<void> {
  stopFollowing();
  const controller = new AbortController();
  const { signal } = controller;
  followController = controller;
  const { isCurrent } = captureAccount();
  usePopupPayment.setState({ checkoutId, failure: null });
  try {
    const outcome = await awaitPayment(checkoutId, {
      isPaid: ({ verified }) => verified,
      maxRetries: isWindowClosed ? MAX_RETRIES_AFTER_CLOSING : MAX_RETRIES,
      signal,
    });
    if (outcome.status === 'paid') {
      await updateBalanceAfterPayment(outcome.response.balance);
      if (!signal.aborted) usePopupPayment.setState(START);
      return;
    }
    usePopupPayment.setState({ checkoutId: null, failure: isWindowClosed ? 'cancelled' : outcome.status });
    if (outcome.status === 'unconfirmed') void retryUntilDone(() => applyLatePayment(checkoutId, isCurrent), isCurrent);
  } catch (error) {
    if (!signal.aborted) throw error;
  }
}

async function applyLatePayment(checkoutId: string, isCurrent: () => boolean): Promise<boolean> {
  const purchase = await verifyPurchase(checkoutId).catch(() => null);
  if (!purchase?.verified) return false;
  if (isCurrent()) await updateBalanceAfterPayment(purchase.balance);
  return true;
}
