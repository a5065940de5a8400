// Purchases on the service's page, and the handoff tokens with which the application sends its user there.
import { calculateCreditPackageBonus } from '@/lib/billing/credit-packages';
import { createUniqueId } from '@/lib/utils/random-token';
import type { Account } from './accounts';

export interface CreditPackage {
  readonly credits: number;
  readonly displayName: string;
  readonly description: string;
  readonly bonusCredits: number;
  /** In dollars. */
  readonly price: number;
  readonly recommended: boolean;
}

export const CREDIT_PACKAGES: readonly CreditPackage[] = (
  [
    [50, 0, 'For a first try'],
    [100, 0, 'For a single app'],
    [200, 40, 'For regular work'],
    [400, 100, 'For several apps'],
    [600, 170, 'For a small team'],
    [1000, 300, 'For a whole studio'],
  ] as const
).map(([credits, bonusCredits, description]) => ({
  credits,
  displayName: `${credits} credits`,
  description,
  bonusCredits,
  price: credits / 10,
  recommended: credits === 200,
}));

export type CheckoutKind = 'credits' | 'subscription';

export interface Checkout {
  readonly id: string;
  readonly account: Account;
  readonly kind: CheckoutKind;
  /** The secret with which the checkout's page authorises the payment. */
  readonly pageKey: string;
  outcome: 'open' | 'paid' | 'cancelled';
  /** The purchased credits in hundredths. Zero until the checkout is paid. */
  amount: number;
}

interface Handoff {
  readonly account: Account;
  readonly kind: CheckoutKind;
  readonly checkoutId: string;
  readonly expiresAt: number;
}

const HANDOFF_LIFE_MS = 10 * 60 * 1000;
const SUBSCRIPTION_TIER = 200;

export class Checkouts {
  private readonly byId = new Map<string, Checkout>();
  private readonly handoffs = new Map<string, Handoff>();

  handOff(account: Account, kind: CheckoutKind, checkoutId: string): string {
    const token = createUniqueId();
    this.handoffs.set(token, { account, kind, checkoutId, expiresAt: Date.now() + HANDOFF_LIFE_MS });
    this.open(account, kind, checkoutId);
    return token;
  }

  /** Looks up a handoff token, which works only once. */
  takeHandoff(token: string): Handoff | undefined {
    const handoff = this.handoffs.get(token);
    this.handoffs.delete(token);
    return handoff && handoff.expiresAt > Date.now() ? handoff : undefined;
  }

  open(account: Account, kind: CheckoutKind, id: string): Checkout {
    const existing = this.byId.get(id);
    if (existing) return existing;
    const checkout: Checkout = { id, account, kind, pageKey: createUniqueId(), outcome: 'open', amount: 0 };
    this.byId.set(id, checkout);
    return checkout;
  }

  get(id: string): Checkout | undefined {
    return this.byId.get(id);
  }

  /** Ignores checkouts that have already ended, because the user may press the button again. */
  end(checkout: Checkout, outcome: 'paid' | 'cancelled', packageId: string): void {
    if (checkout.outcome !== 'open') return;
    checkout.outcome = outcome;
    if (outcome === 'cancelled') return;
    const { account, kind } = checkout;
    if (kind === 'subscription') {
      account.tier = SUBSCRIPTION_TIER;
      return;
    }
    const bought = CREDIT_PACKAGES.find(({ credits }) => packageId === `CREDITS_${credits}`);
    if (!bought) throw new Error(`There is no package "${packageId}".`);
    const bonus = calculateCreditPackageBonus(bought, account.tier !== null).bonusCredits * 100;
    account.wallet.add('purchased', bought.credits * 100, `Top-up: ${bought.displayName}`);
    account.wallet.add('bonus', bonus, `Bonus: ${bought.displayName}`);
    checkout.amount = bought.credits * 100 + bonus;
  }
}
