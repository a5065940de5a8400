// A payment in a window of its own. It is followed whatever this page shows meanwhile, until its account leaves.
import { create } from 'zustand';
import { captureAccount } from '@/client/account/account-scope';
import { awaitPayment, type PaymentOutcome } from '@/client/account/await-payment';
import { takeArrivedCredits } from '@/client/account/credit-arrival';
import { verifyPurchase } from '@/client/account/verify-purchase';
import { retryUntilDone } from '@/client/ai/retry-until-done';
import { onSessionUserLeave } from '@/stores/session';
import { openCheckoutPopup, type PopupOrder, readSuccessMessage, watchClosing } from './popup-checkout';

const MAX_RETRIES = 10;
/** Most who close the window have paid nothing, and want to go on. */
const MAX_RETRIES_AFTER_CLOSING = 3;

interface PopupPaymentState {
  /** The checkout that is being paid. One at a time, or somebody could pay twice for one wish. */
  readonly checkoutId: string | null;
  /** How the last one ended, unless it was paid. */
  readonly failure: Exclude<PaymentOutcome['status'], 'paid'> | null;
}

const START: PopupPaymentState = { checkoutId: null, failure: null };

export const usePopupPayment = create<PopupPaymentState>()(() => START);

let following: AbortController | null = null;
let stopWatching = () => {};

onSessionUserLeave(() => {
  endFollowing();
  usePopupPayment.setState(START);
});

// The success page of a checkout tells the page that opened it, also when that has been loaded anew since.
window.addEventListener('message', (event) => {
  const paidId = readSuccessMessage(event);
  const { checkoutId } = usePopupPayment.getState();
  if (paidId && (checkoutId ?? paidId) === paidId) void followPayment(paidId, false);
});

function endFollowing(): void {
  stopWatching();
  following?.abort();
}

/** False when the browser has blocked the window. */
export function startPopupPayment(checkoutId: string, order: PopupOrder): boolean {
  const popup = openCheckoutPopup(checkoutId, order);
  if (!popup) return false;
  endFollowing();
  usePopupPayment.setState({ checkoutId, failure: null });
  // It may have been paid all the same: the window can be gone before its last page has said so.
  stopWatching = watchClosing(popup, () => void followPayment(checkoutId, true));
  return true;
}

async function followPayment(checkoutId: string, isWindowClosed: boolean): Promise<void> {
  endFollowing();
  const controller = new AbortController();
  const { signal } = controller;
  following = controller;
  const { isCurrent } = captureAccount();
  usePopupPayment.setState({ checkoutId, failure: null });
  try {
    const outcome = await awaitPayment(checkoutId, {
      isPaid: ({ verified }) => verified,
      maxRetries: isWindowClosed ? MAX_RETRIES_AFTER_CLOSING : MAX_RETRIES,
      signal,
    });
    if (outcome.status === 'paid') {
      await takeArrivedCredits(outcome.answer.balance);
      if (!signal.aborted) usePopupPayment.setState(START);
      return;
    }
    usePopupPayment.setState({ checkoutId: null, failure: isWindowClosed ? 'cancelled' : outcome.status });
    if (outcome.status === 'unconfirmed') void retryUntilDone(() => takeLatePayment(checkoutId, isCurrent), isCurrent);
  } catch (error) {
    if (!signal.aborted) throw error;
  }
}

async function takeLatePayment(checkoutId: string, isCurrent: () => boolean): Promise<boolean> {
  const answer = await verifyPurchase(checkoutId).catch(() => null);
  if (!answer?.verified) return false;
  if (isCurrent()) await takeArrivedCredits(answer.balance);
  return true;
}
