import { useCallback, useEffect, useRef, useState } from 'react';
import { awaitPayment } from '@/client/account/await-payment';
import { updateBalanceAfterPayment } from '@/client/account/credit-arrival';
import { removeUrlSearchParam, URL_PARAM_KEYS } from '@/client/account/url-params';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useCreditsStore } from '@/stores/credits';
import { onSessionUserLeave } from '@/stores/session';

export type PurchaseStatus = 'verifying' | 'success' | 'failed';

export interface PurchaseCheck {
  readonly isOpen: boolean;
  readonly status: PurchaseStatus;
  /** The credited amount, in hundredths of a credit. */
  readonly amount: number | null;
  readonly close: () => void;
}

/** In the desktop application, the user pays in the browser, which takes longer than a payment in the page. */
const getRetryLimit = () => (isDesktopRuntime() ? 180 : 10);

/**
 * Follows the purchase named in the page's URL until it is paid, cancelled or given up. A user who starts another
 * checkout may still pay the first: all are followed, and the dialog shows the newest, or whichever was paid.
 */
export function usePurchaseCheck(): PurchaseCheck {
  const [isOpen, setOpen] = useState(false);
  const [result, setResult] = useState<Pick<PurchaseCheck, 'status' | 'amount'>>({ status: 'verifying', amount: null });
  const newest = useRef<string | null>(null);
  const controller = useRef(new AbortController());

  const check = useCallback(async (checkoutId: string | null) => {
    const { signal } = controller.current;
    newest.current = checkoutId;
    setOpen(true);
    setResult({ status: 'verifying', amount: null });
    if (!checkoutId) return setResult({ status: 'failed', amount: null });
    try {
      const outcome = await awaitPayment(checkoutId, {
        isPaid: ({ verified, amount }) => verified && amount !== null,
        maxRetries: getRetryLimit(),
        signal,
      });
      if (outcome.status !== 'paid') {
        if (newest.current !== checkoutId) return;
        // A user who has cancelled the payment needs no message.
        if (outcome.status === 'cancelled') return setOpen(false);
        return setResult({ status: 'failed', amount: null });
      }
      newest.current = null;
      setResult({ status: 'success', amount: outcome.response.amount });
      // Needed even if the dialog was closed in the meantime, because the balance is also shown elsewhere.
      await updateBalanceAfterPayment(null);
    } catch (error) {
      if (!signal.aborted) throw error;
    }
  }, []);
  // The purchase must not be shown to the next user.
  useEffect(
    () =>
      onSessionUserLeave(() => {
        controller.current.abort();
        controller.current = new AbortController();
        setOpen(false);
      }),
    [],
  );

  useEffect(() => {
    const readUrl = () => {
      const query = new URLSearchParams(location.search);
      if (query.get(URL_PARAM_KEYS.CREDITS_SUCCESS) !== 'true') return;
      const checkoutId = query.get(URL_PARAM_KEYS.CHECKOUT_ID);
      removeUrlSearchParam(URL_PARAM_KEYS.CREDITS_SUCCESS);
      removeUrlSearchParam(URL_PARAM_KEYS.CHECKOUT_ID);
      void check(checkoutId);
    };
    readUrl();
    window.addEventListener('popstate', readUrl);
    return () => window.removeEventListener('popstate', readUrl);
  }, [check]);

  // The payment may still arrive while the user is in the browser
  useEffect(() => {
    if (result.status !== 'failed') return;
    const refresh = () => void useCreditsStore.getState().fetchBalance();
    window.addEventListener('focus', refresh);
    return () => window.removeEventListener('focus', refresh);
  }, [result.status]);

  return { isOpen, ...result, close: useCallback(() => setOpen(false), []) };
}
