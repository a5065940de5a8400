import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord, numberOrNull, toNumber } from '@/lib/utils/records';

export interface CreditVerifyResponse {
  readonly verified: boolean;
  /** The credited amount, in hundredths of a credit. */
  readonly amount: number | null;
  /** The user's balance now, in hundredths of a credit. */
  readonly balance: number | null;
  /** Milliseconds until the next check is worthwhile. 0 when none is. */
  readonly retryAfter: number;
}

/** Whether a checkout has been paid. */
export async function verifyPurchase(checkoutId: string): Promise<CreditVerifyResponse> {
  const response = await universalFetch(`/api/credits/verify?checkout_id=${encodeURIComponent(checkoutId)}`, {
    headers: { 'Content-Type': 'application/json' },
  });
  if (!response.ok) throw new Error('Failed to verify payment');
  const body: unknown = await response.json();
  if (!isRecord(body)) throw new Error('Failed to verify payment');
  const { verified, payment, balance, retryAfter } = body;
  return {
    verified: verified === true,
    amount: isRecord(payment) ? toNumber(payment.amount) : null,
    balance: numberOrNull(balance),
    retryAfter: toNumber(retryAfter),
  };
}
