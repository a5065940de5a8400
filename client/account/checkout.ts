/** Opens the checkout, always in a browser, so that payment data never reach this application. */
import { SERVICE_ORIGIN } from '@/config/deployment';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord } from '@/lib/utils/records';
import { URL_PARAM_KEYS } from './url-params';

export type PaymentKind = 'credits' | 'subscription';

export interface CheckoutFields {
  readonly productId: string;
  readonly units?: number;
  readonly discountCode?: string;
  readonly customer?: { readonly email: string; readonly name: string };
  readonly successUrl?: string;
  readonly metadata?: Readonly<Record<string, string | number>>;
  readonly referenceId?: string;
}

export function buildCheckoutPath(fields: CheckoutFields): string {
  const { productId, units, discountCode, customer, successUrl, metadata, referenceId } = fields;
  const query = new URLSearchParams({ productId });
  const add = (name: string, value: string | undefined) => value && query.set(name, value);
  add('units', units ? String(units) : undefined);
  add('discountCode', discountCode);
  add('customer', customer && JSON.stringify(customer));
  add('successUrl', successUrl);
  add('metadata', metadata && JSON.stringify(metadata));
  add('referenceId', referenceId);
  return `/checkout?${query}`;
}

/** Requests a token that lets the browser buy for the signed-in user. Resolves to null when the service refuses. */
export async function requestCheckoutHandoffToken(productId: string, checkoutId: string): Promise<string | null> {
  const requestHandoff = (kind: PaymentKind) =>
    universalFetch(`/api/${kind}/checkout-handoff`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ productId, checkoutId }),
    });
  let response = await requestHandoff('credits');
  if (response.status === 404) response = await requestHandoff('subscription');
  if (!response.ok) {
    console.error('Desktop checkout handoff failed', response.status);
    return null;
  }
  const body: unknown = await response.json();
  return isRecord(body) && typeof body.handoffToken === 'string' ? body.handoffToken : null;
}

export async function resolveCheckoutBaseUrl(): Promise<string> {
  const status = await getDesktopBridge()?.app.getStatus();
  const base = status?.paymentCallbackBaseUrl || status?.auth.remoteApiBaseUrl || SERVICE_ORIGIN;
  return base.replace(/\/$/, '');
}

/** Opens the checkout in the browser, and has this page follow the payment. */
export async function openDesktopCheckout(
  checkoutId: string,
  kind: PaymentKind,
  fields: Omit<CheckoutFields, 'successUrl'>,
): Promise<void> {
  const base = await resolveCheckoutBaseUrl();
  const successUrl = new URL('/desktop/payment-return', base);
  successUrl.search = String(new URLSearchParams({ kind, checkout_id: checkoutId }));
  const checkout = new URL(buildCheckoutPath({ ...fields, successUrl: successUrl.href }), base);
  const token = await requestCheckoutHandoffToken(fields.productId, checkoutId);
  if (!token) throw new Error('Could not authorize the browser checkout');
  checkout.searchParams.set('handoff', token);
  checkout.searchParams.set('checkout_id', checkoutId);
  await getDesktopBridge()?.app.openExternal(checkout.href);
  followPurchase(checkoutId);
}

function followPurchase(checkoutId: string): void {
  const { SUBSCRIPTION_SUCCESS, CREDITS_SUCCESS, CHECKOUT_ID } = URL_PARAM_KEYS;
  const query = new URLSearchParams(location.search);
  query.delete(SUBSCRIPTION_SUCCESS);
  query.delete(CREDITS_SUCCESS);
  query.set(CREDITS_SUCCESS, 'true');
  query.set(CHECKOUT_ID, checkoutId);
  history.pushState(history.state, '', `${location.pathname}?${query}`);
  // pushState() sends no event, but the readers of the URL listen for this one.
  window.dispatchEvent(new PopStateEvent('popstate', { state: history.state }));
}
