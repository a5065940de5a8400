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

type Fields = Readonly<Record<string, unknown>>;

const toRecord = (value: unknown): Fields => (isRecord(value) ? value : {});

async function requestFields(path: string, options: RequestInit): Promise<Fields> {
  const response = await universalFetch(path, options);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return toRecord(await response.json());
}

export async function loadCreditBalance(signal: AbortSignal): Promise<CreditBalance> {
  const headers = { 'Cache-Control': 'no-store' };
  const body = await requestFields('/api/credits/balance', { cache: 'no-store', headers, signal });
  if (typeof body.credits !== 'number') throw new Error('Failed to fetch credits balance');
  return {
    credits: body.credits,
    freeCredits: toNumber(body.freeCredits),
    subscriptionCredits: toNumber(body.subscriptionCredits),
    bonusCredits: toNumber(body.bonusCredits),
    purchasedCredits: toNumber(body.purchasedCredits),
  };
}

export async function loadCreditTransactions(
  page: number,
  pageSize: number,
  signal: AbortSignal,
): Promise<CreditTransactionsResponse> {
  const body = await requestFields(`/api/credits/transactions?page=${page}&pageSize=${pageSize}`, { signal });
  const { totalPages, total } = toRecord(body.pagination);
  const stats = toRecord(body.stats);
  const transactions: readonly unknown[] = Array.isArray(body.transactions) ? body.transactions : [];
  return {
    transactions: transactions.filter(isRecord).map((transaction) => ({
      id: toText(transaction.id),
      type: toText(transaction.type),
      description: toText(transaction.description),
      amount: toNumber(transaction.amount),
      balanceAfter: toNumber(transaction.balanceAfter),
      createdAt: transaction.createdAt,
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
