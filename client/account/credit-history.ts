/** Loads the user's credit balance and transactions. All amounts are in hundredths of a credit. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord, toNumber, toText } from '@/lib/utils/records';

export interface CreditBalance {
  readonly credits: number;
  readonly freeCredits: number;
  readonly subscriptionCredits: number;
  readonly bonusCredits: number;
  readonly purchasedCredits: number;
}

export interface CreditUsageStats {
  readonly totalGenerations: number;
  readonly consumptionLast7Days: number;
  readonly consumptionLast30Days: number;
}

export interface CreditTransaction {
  readonly id: string;
  readonly type: string;
  readonly description: string;
  readonly amount: number;
  readonly balanceAfter: number;
  readonly createdAt: unknown;
}

export interface CreditTransactionsResponse {
  readonly transactions: readonly CreditTransaction[];
  readonly totalPages: number;
  readonly total: number;
  readonly stats: CreditUsageStats;
}

type Answer = Readonly<Record<string, unknown>>;

const toRecord = (value: unknown): Answer => (isRecord(value) ? value : {});

async function ask(path: string, options: RequestInit): Promise<Answer> {
  const response = await universalFetch(path, options);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return toRecord(await response.json());
}

export async function loadCreditBalance(signal: AbortSignal): Promise<CreditBalance> {
  const headers = { 'Cache-Control': 'no-store' };
  const answer = await ask('/api/credits/balance', { cache: 'no-store', headers, signal });
  if (typeof answer.credits !== 'number') throw new Error('Failed to fetch credits balance');
  return {
    credits: answer.credits,
    freeCredits: toNumber(answer.freeCredits),
    subscriptionCredits: toNumber(answer.subscriptionCredits),
    bonusCredits: toNumber(answer.bonusCredits),
    purchasedCredits: toNumber(answer.purchasedCredits),
  };
}

export async function loadCreditTransactions(
  page: number,
  pageSize: number,
  signal: AbortSignal,
): Promise<CreditTransactionsResponse> {
  const answer = await ask(`/api/credits/transactions?page=${page}&pageSize=${pageSize}`, { signal });
  const { totalPages, total } = toRecord(answer.pagination);
  const stats = toRecord(answer.stats);
  const transactions: readonly unknown[] = Array.isArray(answer.transactions) ? answer.transactions : [];
  return {
    transactions: transactions.filter(isRecord).map((one) => ({
      id: toText(one.id),
      type: toText(one.type),
      description: toText(one.description),
      amount: toNumber(one.amount),
      balanceAfter: toNumber(one.balanceAfter),
      createdAt: one.createdAt,
    })),
    totalPages: Math.max(1, toNumber(totalPages)),
    total: toNumber(total),
    stats: {
      totalGenerations: toNumber(stats.totalGenerations),
      consumptionLast7Days: toNumber(stats.consumptionLast7Days),
      consumptionLast30Days: toNumber(stats.consumptionLast30Days),
    },
  };
}
