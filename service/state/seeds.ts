// The initial accounts and their content.
import type { Account, Accounts, NewAccount } from './accounts';
import { DAY_MS } from './clock';
import { addConversations } from './seed-conversations';
import { addAiImages, addHistory, addIconSets, addUploads } from './seed-images';

export const SEED_PASSWORD = 'Password1';

/**
 * 1 January 2026, 09:00 UTC, four days before the first seeded image.
 */
const FIRST_DAY = Date.UTC(2026, 0, 1, 9);

/** Ids are fixed, so that applications stay signed in when the service restarts. */
const ACCOUNTS: readonly Omit<NewAccount, 'password'>[] = [
  {
    id: 'user_pro',
    email: 'pro@glimbra.example',
    name: 'Pro',
    tier: 200,
    credits: { subscription: 30_000, bonus: 4_000, purchased: 16_000 },
  },
  { id: 'user_free', email: 'free@glimbra.example', name: 'Free', credits: { free: 500 } },
  { id: 'user_empty', email: 'empty@glimbra.example', name: 'Empty' },
  {
    id: 'user_system',
    email: 'system@glimbra.example',
    name: 'System',
    tier: 300,
    isSystem: true,
    credits: { subscription: 100_000 },
  },
];

/**
 * Adds only the accounts themselves. Their images, history and other content come later from
 * `fillSeedAccount`, so creating the state needn't wait for drawings.
 */
export function addSeedAccounts(accounts: Accounts): void {
  for (const account of ACCOUNTS) accounts.add({ ...account, password: SEED_PASSWORD, createdAt: FIRST_DAY });
}

/**
 * Must run only once per account, since a second run would add the same ids again;
 * `ServiceState.prepare` ensures this by keeping the promise. Accounts without a case, such as
 * `user_free`, get no content.
 */
export async function fillSeedAccount(account: Account): Promise<void> {
  switch (account.id) {
    case 'user_pro':
      await Promise.all([addUploads(account, 30), addAiImages(account, 60), addIconSets(account)]);
      // Waits for the calls above, because the exports refer to the uploads and AI images by id.
      // The counts 30 and 60 there cover all the ids that 60 exports use.
      await addHistory(account, 60);
      addTransactions(account, 45);
      addConversations(account);
      break;
    case 'user_empty':
      await addUploads(account, 3);
      break;
    case 'user_system':
      addInvitations(account);
      break;
  }
}

/** A repeating sequence of credit transactions, oldest first. */
const MOVEMENTS = [
  ['topup', 'Top-up: 50 credits', 5000],
  ['usage', 'Image generation with GPT Image', -400],
  ['usage', 'Icon set with GPT Image', -200],
  ['refund', 'Refund: Icon set with GPT Image', 200],
  ['usage', 'Upscale with Real-ESRGAN', -5],
] as const;

/**
 * Works backwards from the current balance, so that the newest entry matches the wallet, whose
 * balances stay untouched. For a balance of 50,000 and a count of 45, `txn_45` is the upscale of
 * -5 with 50,000 after it. The entry before, a refund of 200, then has 50,005 after it, and the
 * one before that 49,805.
 */
function addTransactions({ wallet }: Account, count: number): void {
  const now = Date.now();
  let balanceAfter = wallet.balance;
  for (let age = 0; age < count; age++) {
    // The highest age is the oldest entry, `txn_1`. The free credits take the place of the top-up
    // that the sequence would have there.
    const isFirst = age === count - 1;
    const [type, description, amount] = isFirst
      ? (['topup', '5 free credits to begin with', 500] as const)
      : (MOVEMENTS[(count - 1 - age) % MOVEMENTS.length] ?? MOVEMENTS[0]);
    // Relative to the present, unlike the fixed image times. The half keeps even the newest entry
    // in the past.
    const createdAt = now - (age + 0.5) * DAY_MS;
    // Entries are made from newest to oldest, so each goes to the front to keep the wallet's list
    // oldest first.
    wallet.transactions.unshift({ id: `txn_${count - age}`, type, description, amount, balanceAfter, createdAt });
    balanceAfter -= amount;
  }
}

/**
 * Gives one code for each situation: expired, revoked, used up, reusable with and without a
 * maximum, and not yet used. Codes without a status rely on the default of `add`.
 */
function addInvitations({ invitations }: Account): void {
  invitations.add({ code: 'EXPIRED1', isReusable: false, maxUses: 1, status: 'expired' });
  invitations.add({ code: 'REVOKED1', isReusable: false, maxUses: 1, status: 'revoked' });
  invitations.add({ code: 'USEDCODE', isReusable: false, maxUses: 1, status: 'used', usesCount: 1 });
  invitations.add({ code: 'WELCOME1', isReusable: true, maxUses: null, usesCount: 12 });
  invitations.add({ code: 'FRIENDS5', isReusable: true, maxUses: 5, usesCount: 2 });
  invitations.add({ code: 'GLIMBRA1', isReusable: false, maxUses: 1 });
}
