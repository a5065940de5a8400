// The application's sign-ins that the user completes on a page in the browser.
import { createUniqueId } from '@/lib/utils/random-token';
import type { Account } from './accounts';
import { nextTimestamp } from './clock';

const INTENT_LIFE_MS = 15 * 60 * 1000;

export interface LoginIntent {
  readonly id: string;
  readonly nonce: string;
  /** The secret of the browser's page, which gets it from the application. The nonce stays with the application. */
  readonly browserToken: string;
  readonly expiresAt: number;
  status: 'pending' | 'completed' | 'canceled' | 'registered';
  account: Account | null;
}

export class LoginIntents {
  private readonly byId = new Map<string, LoginIntent>();
  /** Completes the next intent. Set when a test signs in before any intent is open. */
  private pendingAccount: Account | null = null;

  open(): LoginIntent {
    const intent: LoginIntent = {
      id: createUniqueId(),
      nonce: createUniqueId(),
      browserToken: createUniqueId(),
      expiresAt: nextTimestamp() + INTENT_LIFE_MS,
      status: 'pending',
      account: null,
    };
    this.byId.set(intent.id, intent);
    if (this.pendingAccount) this.complete(intent, this.pendingAccount);
    this.pendingAccount = null;
    return intent;
  }

  /** Undefined when the intent is unknown or has expired. */
  find(id: string): LoginIntent | undefined {
    const intent = this.byId.get(id);
    return intent && intent.expiresAt > Date.now() ? intent : undefined;
  }

  complete(intent: LoginIntent, account: Account): void {
    if (intent.status !== 'pending') return;
    intent.status = 'completed';
    intent.account = account;
  }

  cancel(intent: LoginIntent): void {
    if (intent.status !== 'registered') intent.status = 'canceled';
  }

  completeNewest(account: Account): void {
    const newest = [...this.byId.values()].findLast(({ id, status }) => status === 'pending' && this.find(id));
    if (newest) this.complete(newest, account);
    else this.pendingAccount = account;
  }

  /** Prevents a deleted account from completing a later sign-in. */
  forget(account: Account): void {
    if (this.pendingAccount === account) this.pendingAccount = null;
  }
}
