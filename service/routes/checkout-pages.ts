// The pages of a purchase: the checkout, and those that lead back to the application.
import { isRecord } from '@/lib/utils/records';
import { type Call, OK, readJsonOnly } from '../server/call';
import type { Fields } from '../server/fields';
import { findAccount } from '../server/http-server';
import { notFound } from '../server/refusal';
import { open, type Route } from '../server/routes';
import { toSiteUrl } from '../server/site-urls';
import { escapeHtml, html, toScriptValue } from './html';

export const checkoutPageRoutes: readonly Route[] = [
  open('GET', '/checkout', showCheckout),
  open('POST', '/checkout/end', endCheckout),
  open('GET', '/desktop/payment-return', returnToApplication),
  open('GET', '/credits/success', ({ query }) =>
    html({
      title: 'Thank you',
      content: '<p>Your purchase is complete. You can close this page.</p>',
      script: `opener?.postMessage(${toScriptValue({
        type: 'glimbra:credits-topup-success',
        checkoutId: query.optionalText('checkout_id') ?? '',
      })}, location.origin);`,
    }),
  ),
];

function showCheckout(call: Call) {
  const { state, query, session } = call;
  const handoff = state.checkouts.takeHandoff(query.optionalText('handoff') ?? '');
  const account = handoff?.account ?? findAccount(state, session);
  const metadata = readMetadata(query);
  const id = handoff?.checkoutId ?? query.optionalText('checkout_id') ?? metadata.checkoutId;
  if (!account || !id) {
    return html({
      title: 'This checkout has expired',
      content: '<p>Please go back to Glimbra and start again.</p>',
    });
  }
  const packageId = metadata.packageId ?? null;
  const checkout = state.checkouts.open(account, handoff?.kind ?? (packageId ? 'credits' : 'subscription'), id);
  if (checkout.account !== account) throw notFound('There is no such checkout.');
  const target = getSuccessUrl(call);
  return html({
    title: checkout.kind === 'credits' ? 'Buy credits' : 'Subscribe',
    content: `<p>${escapeHtml(packageId ?? 'Glimbra Pro')} for ${escapeHtml(account.email)}. No money is asked for.</p>
<button id="pay">Pay</button><button id="cancel">Cancel</button><p role="status"></p>`,
    script: `
const target = ${toScriptValue(target)};
async function end(outcome, done) {
  const response = await fetch('/checkout/end', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ ...${toScriptValue({ checkoutId: id, pageKey: checkout.pageKey, packageId })}, outcome }),
  });
  if (response.ok && outcome === 'paid' && target) location.href = target;
  else document.querySelector('[role=status]').textContent = response.ok ? done : (await response.json()).message;
}
document.querySelector('#pay').addEventListener('click', () => end('paid', 'Paid. You can close this page.'));
document.querySelector('#cancel').addEventListener('click', () => end('cancelled', 'Cancelled. You can close this page.'));`,
  });
}

/** Reads the ordered package. The checkout's id is part of the metadata only for purchases from the web edition. */
function readMetadata(query: Fields): { readonly packageId?: string; readonly checkoutId?: string } {
  try {
    const metadata: unknown = JSON.parse(query.optionalText('metadata') ?? '{}');
    const read = (name: string) => {
      const value = isRecord(metadata) ? metadata[name] : undefined;
      return typeof value === 'string' ? value : undefined;
    };
    return { packageId: read('packageId'), checkoutId: read('checkoutId') };
  } catch {
    return {};
  }
}

/** The page to open after the payment. Null unless it belongs to the service itself. */
function getSuccessUrl(call: Call): string | null {
  const successUrl = call.query.optionalText('successUrl');
  const target = successUrl === undefined ? null : toSiteUrl(call, successUrl);
  return target && target.port === toSiteUrl(call, '/')?.port ? target.href : null;
}

function endCheckout(call: Call) {
  const fields = readJsonOnly(call);
  const { checkouts } = call.state;
  const checkout = checkouts.get(fields.text('checkoutId'));
  if (checkout?.pageKey !== fields.text('pageKey')) throw notFound('There is no such checkout.');
  checkouts.end(checkout, fields.oneOf('outcome', ['paid', 'cancelled']), fields.optionalText('packageId') ?? '');
  return OK;
}

function returnToApplication({ query }: Call) {
  const kind = query.optionalText('kind') === 'subscription' ? 'subscription' : 'credits';
  const appUrl = `glimbra://open?kind=${kind}&checkout_id=${encodeURIComponent(query.optionalText('checkout_id') ?? '')}`;
  return html({
    title: 'Back to Glimbra',
    content: `<p>Your purchase is complete.</p><p><a href="${escapeHtml(appUrl)}">Open Glimbra</a></p>`,
    script: `location.href = ${toScriptValue(appUrl)};`,
  });
}
