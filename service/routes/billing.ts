// The user's balance, subscription and purchases.
import { readFields, type SignedInCall } from '../server/call';
import { conflict } from '../server/refusal';
import { paid, type Route, signedIn } from '../server/routes';
import { type CheckoutKind, CREDIT_PACKAGES } from '../state/checkouts';
import { DAY_MS, toIsoTime } from '../state/clock';
import type { Wallet } from '../state/wallet';

export const billingRoutes: readonly Route[] = [
  signedIn('GET', '/api/subscription', ({ account: { tier } }) => ({
    subscription: tier === null ? null : { tier, status: 'active' },
  })),
  signedIn('GET', '/api/credits/balance', ({ account: { wallet } }) => {
    const { free, subscription, bonus, purchased } = wallet.amounts;
    return {
      credits: wallet.balance,
      freeCredits: free,
      subscriptionCredits: subscription,
      bonusCredits: bonus,
      purchasedCredits: purchased,
    };
  }),
  signedIn('GET', '/api/credits/transactions', listTransactions),
  signedIn('GET', '/api/credits/packages', () => ({ tiers: CREDIT_PACKAGES, pricesFetched: true })),
  paid('/api/credits/checkout-handoff', (call) => handOff(call, 'credits')),
  paid('/api/subscription/checkout-handoff', (call) => handOff(call, 'subscription')),
  signedIn('GET', '/api/credits/verify', verifyPurchase),
];

function listTransactions({ account: { wallet }, query }: SignedInCall) {
  const { transactions } = wallet;
  const pageSize = query.clamped('pageSize', 10, 1, 100);
  const page = query.clamped('page', 1, 1);
  const shown = transactions.toReversed().slice((page - 1) * pageSize, page * pageSize);
  return {
    transactions: shown.map(({ createdAt, ...transaction }) => ({ ...transaction, createdAt: toIsoTime(createdAt) })),
    pagination: {
      page,
      pageSize,
      totalPages: Math.ceil(transactions.length / pageSize),
      total: transactions.length,
    },
    stats: {
      totalGenerations: transactions.filter(({ type }) => type === 'usage').length,
      consumptionLast7Days: getConsumption(wallet, 7),
      consumptionLast30Days: getConsumption(wallet, 30),
    },
  };
}

/** The credits spent in the last `days` days, minus refunds. */
const getConsumption = ({ transactions }: Wallet, days: number): number =>
  transactions
    .filter(({ type, createdAt }) => type !== 'topup' && createdAt > Date.now() - days * DAY_MS)
    .reduce((sum, { amount }) => sum - amount, 0);

function handOff(call: SignedInCall, kind: CheckoutKind) {
  const fields = readFields(call);
  fields.text('productId');
  const checkoutId = fields.text('checkoutId');
  const { checkouts } = call.state;
  const existing = checkouts.get(checkoutId);
  if (existing && existing.account !== call.account) throw conflict('This checkout belongs to another account.');
  return { handoffToken: checkouts.handOff(call.account, kind, checkoutId) };
}

const RETRY_AFTER_MS = 2000;

/** The application polls this from before the checkout page is open until the purchase is paid or cancelled. */
function verifyPurchase({ state, account, query }: SignedInCall) {
  const checkout = state.checkouts.get(query.text('checkout_id'));
  if (checkout?.account !== account || checkout.outcome === 'open') {
    return { verified: false, retryAfter: RETRY_AFTER_MS };
  }
  if (checkout.outcome === 'cancelled') return { verified: false };
  return { verified: true, payment: { amount: checkout.amount }, balance: account.wallet.balance };
}
