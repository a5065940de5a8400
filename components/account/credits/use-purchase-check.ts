import { useCallback, useEffect, useRef, useState } from 'react';
import { removeUrlSearchParam, URL_PARAM_KEYS } from '@/client/account/url-params';
import { verifyPurchase } from '@/client/account/verify-purchase';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useCreditsStore } from '@/stores/credits';

export type PurchaseStatus = 'verifying' | 'success' | 'failed';

export interface PurchaseCheck {
  readonly isOpen: boolean;
  readonly status: PurchaseStatus;
  /** What was credited, in hundredths of a credit. */
  readonly amount: number | null;
  readonly close: () => void;
}

/** A payment in the browser takes its time; beside a page it is done at once. */
const getRetryLimit = () => (isDesktopRuntime() ? 180 : 10);

/** Follows the purchase that the page's address names, until it is paid or the service gives up. */
export function usePurchaseCheck(): PurchaseCheck {
  const [isOpen, setOpen] = useState(false);
  const [result, setResult] = useState<Pick<PurchaseCheck, 'status' | 'amount'>>({ status: 'verifying', amount: null });
  const running = useRef<AbortController | null>(null);

  const check = useCallback(async (checkoutId: string | null) => {
    running.current?.abort();
    const controller = new AbortController();
    running.current = controller;
    setOpen(true);
    setResult({ status: 'verifying', amount: null });
    const amount = checkoutId ? await followPayment(checkoutId, controller.signal) : null;
    if (controller.signal.aborted) return;
    setResult(amount === null ? { status: 'failed', amount } : { status: 'success', amount });
  }, []);

  useEffect(() => {
    const readAddress = () => {
      const query = new URLSearchParams(location.search);
      if (query.get(URL_PARAM_KEYS.CREDITS_SUCCESS) !== 'true') return;
      const checkoutId = query.get(URL_PARAM_KEYS.CHECKOUT_ID);
      removeUrlSearchParam(URL_PARAM_KEYS.CREDITS_SUCCESS);
      removeUrlSearchParam(URL_PARAM_KEYS.CHECKOUT_ID);
      void check(checkoutId);
    };
    readAddress();
    window.addEventListener('popstate', readAddress);
    return () => window.removeEventListener('popstate', readAddress);
  }, [check]);

  // Credits may still arrive, while the user is in the browser
  useEffect(() => {
    if (result.status !== 'failed') return;
    const refresh = () => void useCreditsStore.getState().fetchBalance();
    window.addEventListener('focus', refresh);
    return () => window.removeEventListener('focus', refresh);
  }, [result.status]);

  return { isOpen, ...result, close: useCallback(() => setOpen(false), []) };
}

/** The credited amount; null when the payment can't be confirmed. */
async function followPayment(checkoutId: string, signal: AbortSignal): Promise<number | null> {
  try {
    for (let retries = 0; !signal.aborted; retries++) {
      const { verified, amount, retryAfter } = await verifyPurchase(checkoutId);
      if (signal.aborted) return null;
      if (verified && amount !== null) {
        // Also when the dialog was closed meanwhile: the balance is shown elsewhere, too.
        useCreditsStore.getState().invalidate();
        void useCreditsStore.getState().fetchBalance();
        return amount;
      }
      if (!retryAfter || retries >= getRetryLimit()) return null;
      await new Promise((resolve) => setTimeout(resolve, retryAfter));
    }
  } catch (error) {
    console.error('Verification error:', error);
  }
  return null;
}
