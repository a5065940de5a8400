// An account's credits, as integers in hundredths.
import { createUniqueId } from '@/lib/utils/random-token';
import { nextMoment } from './clock';

/** The kinds of credits, in the order in which they are spent. */
const POCKETS = ['free', 'subscription', 'bonus', 'purchased'] as const;
export type Pocket = (typeof POCKETS)[number];
export type Amounts = Record<Pocket, number>;

export interface Transaction {
  readonly id: string;
  readonly type: 'topup' | 'usage' | 'refund';
  readonly description: string;
  readonly amount: number;
  readonly balanceAfter: number;
  readonly createdAt: number;
}

/** The amount that a payment took from each pocket, so that refunds return it there. */
export interface Payment {
  readonly description: string;
  readonly taken: Amounts;
}

export class Wallet {
  /** Oldest first. */
  readonly transactions: Transaction[] = [];
  private readonly pockets: Amounts;

  constructor(start: Partial<Amounts> = {}) {
    this.pockets = { free: 0, subscription: 0, bonus: 0, purchased: 0, ...start };
  }

  get balance(): number {
    return POCKETS.reduce((sum, pocket) => sum + this.pockets[pocket], 0);
  }

  get amounts(): Readonly<Amounts> {
    return this.pockets;
  }

  /** Callers must have checked that the balance covers the price. */
  pay(price: number, description: string): Payment {
    const taken: Amounts = { free: 0, subscription: 0, bonus: 0, purchased: 0 };
    let due = price;
    for (const pocket of POCKETS) {
      taken[pocket] = Math.min(due, this.pockets[pocket]);
      this.pockets[pocket] -= taken[pocket];
      due -= taken[pocket];
    }
    if (price > 0) this.note('usage', description, -price);
    return { description, taken };
  }

  refund(payment: Payment, amount: number): void {
    let due = amount;
    for (const pocket of POCKETS.toReversed()) {
      const back = Math.min(due, payment.taken[pocket]);
      payment.taken[pocket] -= back;
      this.pockets[pocket] += back;
      due -= back;
    }
    if (amount > due) this.note('refund', `Refund: ${payment.description}`, amount - due);
  }

  add(pocket: Pocket, amount: number, description: string): void {
    if (amount <= 0) return;
    this.pockets[pocket] += amount;
    this.note('topup', description, amount);
  }

  setBalance(balance: number): void {
    for (const pocket of POCKETS) this.pockets[pocket] = 0;
    this.pockets.purchased = balance;
  }

  private note(type: Transaction['type'], description: string, amount: number): void {
    const createdAt = nextMoment();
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
