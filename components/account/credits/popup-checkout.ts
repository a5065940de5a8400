// Purchases in a page without the desktop application: the checkout opens in a popup, which reports the payment.
import type { CheckoutFields } from '@/client/account/checkout';
import { openPopupWindow } from '@/client/account/popup-window';
import { isRecord } from '@/lib/utils/records';

const SUCCESS_MESSAGE = 'glimbra:credits-topup-success';
const CLOSED_CHECK_MS = 500;
/** The success message may arrive just after the popup was closed. */
const CLOSED_GRACE_MS = 200;

export type PopupOrder = Required<Omit<CheckoutFields, 'units' | 'discountCode'>>;

/** Returns null when the browser blocks the popup. */
export function openCheckoutPopup(checkoutId: string, order: PopupOrder): Window | null {
  const { productId, referenceId, customer, metadata, successUrl } = order;
  const query = new URLSearchParams({
    productId,
    referenceId,
    customer: JSON.stringify(customer),
    metadata: JSON.stringify(metadata),
    successUrl,
  });
  return openPopupWindow(`/checkout?${query}`, `glimbra-creem-checkout-${checkoutId}`);
}

export function watchClosing(popup: Window, onClosed: () => void): () => void {
  let grace: ReturnType<typeof setTimeout> | undefined;
  const check = setInterval(() => {
    if (!popup.closed) return;
    clearInterval(check);
    grace = setTimeout(onClosed, CLOSED_GRACE_MS);
  }, CLOSED_CHECK_MS);
  return () => {
    clearInterval(check);
    clearTimeout(grace);
  };
}

/** Returns the checkout's id if the message comes from the success page of this site, otherwise null. */
export function readSuccessMessage({ origin, data }: MessageEvent): string | null {
  if (origin !== location.origin || !isRecord(data) || data.type !== SUCCESS_MESSAGE) return null;
  return typeof data.checkoutId === 'string' ? data.checkoutId : null;
}
