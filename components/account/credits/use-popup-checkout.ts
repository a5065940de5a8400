/*
 * Combines two sources of error for the top-up dialog: its own message, and the failure kept in
 * the payment store that all users of the hook share. Starting a payment clears or sets the first;
 * the outcome of the payment arrives through the second.
 */
import { useEffect, useState } from 'react';
import { useLanguage } from '@/i18n';
import type { PopupOrder } from './popup-checkout';
import { startPopupPayment, usePopupPayment } from './popup-payment';

export interface PopupCheckout {
  readonly isVerifying: boolean;
  readonly error: string | null;
  readonly setError: (error: string | null) => void;
  readonly start: (checkoutId: string, order: PopupOrder) => void;
}

/** The state of a payment in a popup, as shown by the top-up dialog, even if the payment began before it was opened. */
export function usePopupCheckout(isOpen: boolean): PopupCheckout {
  const { errors } = useLanguage().t.credits.topup;
  const isVerifying = usePopupPayment(({ checkoutId }) => checkoutId !== null);
  const failure = usePopupPayment((state) => state.failure);
  const [error, setError] = useState<string | null>(null);

  // The cleanup runs when the dialog closes or unmounts. Without it, the shared failure would
  // greet the user at the next opening.
  useEffect(() => {
    if (!isOpen) return;
    return () => {
      setError(null);
      usePopupPayment.setState({ failure: null });
    };
  }, [isOpen]);

  const start = (checkoutId: string, order: PopupOrder) =>
    setError(startPopupPayment(checkoutId, order) ? null : errors.popupBlocked);
  const failureText =
    failure && { cancelled: errors.checkoutCancelled, unconfirmed: errors.verificationFailed }[failure];
  // The dialog's own message wins over the store's failure.
  return { isVerifying, error: error ?? failureText, setError, start };
}
