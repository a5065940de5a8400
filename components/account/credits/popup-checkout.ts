// Buying in a page without the desktop application: the checkout opens in a window of its own, which tells when it is paid.
import type { CheckoutFields } from '@/client/account/checkout';
import { openOwnWindow } from '@/client/account/own-window';
import { isRecord } from '@/lib/utils/records';

const SUCCESS_MESSAGE = 'glimbra:credits-topup-success';
const CLOSED_CHECK_MS = 500;
/** The success message may still be on its way when the window is gone. */
const CLOSED_GRACE_MS = 200;

export type PopupOrder = Required<Omit<CheckoutFields, 'units' | 'discountCode'>>;

/** Null when the browser has blocked it. */
export function openCheckoutPopup(checkoutId: string, order: PopupOrder): Window | null {
  const { productId, referenceId, customer, metadata, successUrl } = order;
  const query = new URLSearchParams({
    productId,
    referenceId,
    customer: JSON.stringify(customer),
    metadata: JSON.stringify(metadata),
    successUrl,
  });
  return openOwnWindow(`/checkout?${query}`, `glimbra-creem-checkout-${checkoutId}`);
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

/** The checkout's id when the message comes from the success page of our own site. */
export function readSuccessMessage({ origin, data }: MessageEvent): string | null {
  if (origin !== location.origin || !isRecord(data) || data.type !== SUCCESS_MESSAGE) return null;
  return typeof data.checkoutId === 'string' ? data.checkoutId : null;
}
