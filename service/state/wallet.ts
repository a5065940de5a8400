// An account's credits, as integers in hundredths.
import { createUniqueId } from '@/lib/utils/random-token';
import { nextTimestamp } from './clock';

/** The kinds of credits, in the order in which they are spent. */
const CREDIT_KINDS = ['free', 'subscription', 'bonus', 'purchased'] as const;
export type CreditKind = (typeof CREDIT_KINDS)[number];
/**
 * Requires every kind, so that a new entry in `CREDIT_KINDS` makes the compiler point out each
 * literal that lacks it.
 */
export type Amounts = Record<CreditKind, number>;

export interface Transaction {
  readonly id: string;
  readonly type: 'topup' | 'usage' | 'refund';
  readonly description: string;
  /**
   * Signed: negative for usage, positive for top-ups and refunds.
   */
  readonly amount: number;
  readonly balanceAfter: number;
  readonly createdAt: number;
}

/** The amount that a payment took from each kind of credits, so that refunds return it there. */
export interface Payment {
  readonly description: string;
  /**
   * `refund` lowers these amounts, so they hold what can still be returned, not what was first
   * paid.
   */
  readonly taken: Amounts;
}

export class Wallet {
  /** Oldest first. */
  readonly transactions: Transaction[] = [];
  private readonly balances: Amounts;

  /**
   * Kinds that are left out start at zero. The starting credits appear in no transaction.
   */
  constructor(start: Partial<Amounts> = {}) {
    this.balances = { free: 0, subscription: 0, bonus: 0, purchased: 0, ...start };
  }

  get balance(): number {
    return CREDIT_KINDS.reduce((sum, kind) => sum + this.balances[kind], 0);
  }

  /**
   * Returns the live object, so later payments show through it. Copy it to keep a snapshot.
   */
  get amounts(): Readonly<Amounts> {
    return this.balances;
  }

  /** Callers must have checked that the balance covers the price. */
  pay(price: number, description: string): Payment {
    const taken: Amounts = { free: 0, subscription: 0, bonus: 0, purchased: 0 };
    let due = price;
    for (const kind of CREDIT_KINDS) {
      // Takes as much as possible from each kind before the next. With 300 free, 500 subscription
      // and 400 bonus credits, a price of 1000 takes 300, 500 and 200.
      taken[kind] = Math.min(due, this.balances[kind]);
      this.balances[kind] -= taken[kind];
      due -= taken[kind];
    }
    if (price > 0) this.record('usage', description, -price);
    return { description, taken };
  }

  /**
   * Returns credits in the reverse order of spending. Refunding 400 of a payment that took 300,
   * 500 and 200 gives back 200 bonus and 200 subscription credits. Several partial refunds
   * together can't exceed the payment.
   */
  refund(payment: Payment, amount: number): void {
    let due = amount;
    for (const kind of CREDIT_KINDS.toReversed()) {
      const refunded = Math.min(due, payment.taken[kind]);
      payment.taken[kind] -= refunded;
      this.balances[kind] += refunded;
      due -= refunded;
    }
    // What is still due could not be returned, so only the difference is recorded, and nothing
    // when the payment was already refunded in full.
    if (amount > due) this.record('refund', `Refund: ${payment.description}`, amount - due);
  }

  add(kind: CreditKind, amount: number, description: string): void {
    if (amount <= 0) return;
    this.balances[kind] += amount;
    this.record('topup', description, amount);
  }

  /**
   * Puts the whole amount into purchased credits and records no transaction.
   */
  setBalance(balance: number): void {
    for (const kind of CREDIT_KINDS) this.balances[kind] = 0;
    this.balances.purchased = balance;
  }

  /**
   * Call it after changing the balances, since it reads the new total for `balanceAfter`.
   */
  private record(type: Transaction['type'], description: string, amount: number): void {
    const createdAt = nextTimestamp();
    this.transactions.push({
      id: createUniqueId(),
      type,
      description,
      amount,
      balanceAfter: this.balance,
      createdAt,
    });
  }
}
