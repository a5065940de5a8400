// One-time purchases of credits. The service defines the packages.
import {
  CREEM_CREDIT_PACKAGE_PRODUCTS,
  type CreditPackageId,
  PAYMENT_ENVIRONMENT,
  type PaymentEnvironment,
} from '@/config/credit-products';
import { isRecord, nonEmptyText, toNumber, toText } from '@/lib/utils/records';

export interface CreditPackage {
  /** Such as "CREDITS_200". */
  readonly id: string;
  readonly displayName: string;
  readonly description: string;
  /** In whole credits, as is the bonus. */
  readonly credits: number;
  readonly bonusCredits: number;
  /** In US dollars. */
  readonly price?: number;
  readonly recommended?: boolean;
}

export interface PackageBonus {
  readonly bonusPercent: number;
  readonly bonusCredits: number;
}

/** Users without a paid plan get a bonus that is 20 percentage points lower. */
export function calculateCreditPackageBonus(
  { credits, bonusCredits }: Pick<CreditPackage, 'credits' | 'bonusCredits'>,
  hasPaidSubscription: boolean,
): PackageBonus {
  const percent = credits === 0 ? 0 : Math.round((bonusCredits / credits) * 100);
  if (hasPaidSubscription) return { bonusPercent: percent, bonusCredits };
  const bonusPercent = Math.max(0, percent - 20);
  return { bonusPercent, bonusCredits: Math.floor((credits * bonusPercent) / 100) };
}

/** Null for a package that can't be bought with this build. */
export function getCreditPackageProductId(
  { id }: Pick<CreditPackage, 'id'>,
  environment: PaymentEnvironment = PAYMENT_ENVIRONMENT,
): string | null {
  const products = CREEM_CREDIT_PACKAGE_PRODUCTS[environment];
  if (!isPackageId(id)) return null;
  const productId = products[id];
  if (productId && !productId.startsWith('TODO')) return productId;
  const error = new Error(`No ${environment} product for ${id} in CREEM_CREDIT_PACKAGE_PRODUCTS`);
  console.error('Failed to get product ID:', error);
  return null;
}

const isPackageId = (id: string): id is CreditPackageId => Object.hasOwn(CREEM_CREDIT_PACKAGE_PRODUCTS.PRODUCTION, id);

/** Parses the packages in the service's response. Invalid ones are left out. */
export function parseCreditPackages(body: unknown): CreditPackage[] {
  const tiers = isRecord(body) && Array.isArray(body.tiers) ? body.tiers : [];
  return tiers.flatMap((tier: unknown) => {
    if (!isRecord(tier) || typeof tier.credits !== 'number') return [];
    const { credits, displayName, description, bonusCredits, price, recommended } = tier;
    return [
      {
        id: `CREDITS_${credits}`,
        displayName: nonEmptyText(displayName) ?? `${credits} Credits`,
        description: toText(description),
        credits,
        bonusCredits: toNumber(bonusCredits),
        ...(typeof price === 'number' && { price }),
        ...(typeof recommended === 'boolean' && { recommended }),
      },
    ];
  });
}
