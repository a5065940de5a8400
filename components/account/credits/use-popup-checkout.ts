import { useCallback, useEffect, useRef, useState } from 'react';
import { useLanguage } from '@/i18n';
import { describeError } from '@/lib/utils/describe-error';
import {
  openCheckoutPopup,
  type PopupOrder,
  readSuccessMessage,
  verifyTopUpPayment,
  watchClosing,
} from './popup-checkout';

export interface PopupCheckout {
  readonly isVerifying: boolean;
  readonly error: string | null;
  readonly setError: (error: string | null) => void;
  readonly start: (checkoutId: string, order: PopupOrder) => void;
}

/** One purchase at a time. When the dialog is closed, a payment still arrives in the balance, but is no longer told of. */
export function usePopupCheckout(isOpen: boolean, onPaid: (balance: number) => Promise<void>): PopupCheckout {
  const { errors } = useLanguage().t.credits.topup;
  const [isVerifying, setVerifying] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const activeId = useRef<string | null>(null);
  /** The running one; the outcome of any other is nobody's business any more. */
  const verification = useRef<symbol | null>(null);
  const stopWatching = useRef<(() => void) | null>(null);

  const end = useCallback((message: string | null) => {
    stopWatching.current?.();
    stopWatching.current = null;
    verification.current = null;
    activeId.current = null;
    setVerifying(false);
    setError(message);
  }, []);

  const verify = useCallback(
    async (checkoutId: string) => {
      stopWatching.current?.();
      const current = Symbol(checkoutId);
      verification.current = current;
      setVerifying(true);
      setError(null);
      try {
        const balance = await verifyTopUpPayment(checkoutId);
        if (verification.current !== current) return;
        if (balance === null) return end(errors.verificationFailed);
        await onPaid(balance);
        end(null);
      } catch (failure) {
        if (verification.current !== current) return;
        console.error('Failed to verify top-up payment:', failure);
        end(describeError(failure) || errors.verificationFailed);
      }
    },
    [end, errors, onPaid],
  );

  useEffect(() => {
    if (!isOpen) return;
    const listen = (event: MessageEvent) => {
      const checkoutId = readSuccessMessage(event);
      if (checkoutId && (activeId.current ?? checkoutId) === checkoutId) void verify(checkoutId);
    };
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, [isOpen, verify]);
  useEffect(() => (isOpen ? () => end(null) : undefined), [isOpen, end]);

  const start = (checkoutId: string, order: PopupOrder) => {
    const popup = openCheckoutPopup(checkoutId, order);
    if (!popup) return setError(errors.popupBlocked);
    activeId.current = checkoutId;
    setError(null);
    setVerifying(true);
    stopWatching.current = watchClosing(popup, () => {
      if (activeId.current === checkoutId && !verification.current) end(errors.checkoutCancelled);
    });
  };

  return { isVerifying, error, setError, start };
}
