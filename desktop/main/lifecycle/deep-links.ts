// `glimbra:` links bring the window to the front. After a payment, they also tell the page what was bought.
import type { DesktopPaymentReturn } from '@/desktop/shared/payment';
import type { DesktopHost } from './host';
import { notifyPaymentReturn } from './page-notices';
import { openMainWindow } from './windows/main-window';

export const DESKTOP_LINK_SCHEME = 'glimbra';

const CHECKOUT_ID_PATTERN = /^[\w-]{1,128}$/;

const parseLink = (text: string): URL | null => {
  const url = URL.canParse(text) ? new URL(text) : null;
  return url?.protocol === `${DESKTOP_LINK_SCHEME}:` ? url : null;
};

export const isDesktopDeepLink = (text: string): boolean => parseLink(text) !== null;

export function parseDesktopPaymentReturnParams(query: URLSearchParams): DesktopPaymentReturn | null {
  const kind = query.get('kind');
  const checkoutId = query.get('checkout_id') ?? '';
  const isKnown = kind === 'subscription' || kind === 'credits';
  return isKnown && CHECKOUT_ID_PATTERN.test(checkoutId) ? { kind, checkoutId } : null;
}

export function parseDesktopPaymentDeepLink(text: string): DesktopPaymentReturn | null {
  const url = parseLink(text);
  return url?.hostname === 'open' ? parseDesktopPaymentReturnParams(url.searchParams) : null;
}

/** Before the store is ready, a link opens nothing. If it reports a payment, the start opens the window later. */
export async function handleDesktopDeepLink(host: DesktopHost, text: string): Promise<void> {
  if (!isDesktopDeepLink(text)) return;
  const paymentReturn = parseDesktopPaymentDeepLink(text);
  host.pendingPaymentReturn ??= paymentReturn;
  if (!host.isStoreReady) return;
  await openMainWindow(host);
  if (paymentReturn) notifyPaymentReturn(host, paymentReturn);
}
