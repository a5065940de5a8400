import { useEffect } from 'react';
import { URL_PARAM_KEYS } from '@/components/account';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopPaymentReturn } from '@/desktop/shared/payment';

/** Writes the user's return from a payment into the page's URL, where the billing dialogs read it. */
export function DesktopPaymentReturnHandler(): null {
  useEffect(() => {
    const app = getDesktopBridge()?.app;
    if (!app) return;
    // The host hands over a return only once, so it is applied even if this effect has been restarted in the meantime.
    const applyPending = (failure: string, appliedId?: string) =>
      app.consumePendingPaymentReturn().then(
        (pending) => {
          if (pending && pending.checkoutId !== appliedId) applyPaymentReturn(pending);
        },
        (error) => console.warn(failure, error),
      );
    void applyPending('Failed to consume the pending Desktop payment return:');
    return app.onPaymentReturn((paymentReturn) => {
      applyPaymentReturn(paymentReturn);
      void applyPending('Failed to clear the pending Desktop payment return:', paymentReturn.checkoutId);
    });
  }, []);
  return null;
}

function applyPaymentReturn({ kind, checkoutId }: DesktopPaymentReturn): void {
  const { SUBSCRIPTION_SUCCESS, CREDITS_SUCCESS, CHECKOUT_ID } = URL_PARAM_KEYS;
  const params = new URLSearchParams(location.search);
  params.delete(SUBSCRIPTION_SUCCESS);
  params.delete(CREDITS_SUCCESS);
  params.set(kind === 'subscription' ? SUBSCRIPTION_SUCCESS : CREDITS_SUCCESS, 'true');
  params.set(CHECKOUT_ID, checkoutId);
  history.replaceState(history.state, '', `${location.pathname}?${params}`);
  // replaceState() sends no event, but the readers of the URL listen for this one.
  window.dispatchEvent(new PopStateEvent('popstate', { state: history.state }));
}
