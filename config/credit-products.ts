// The payment provider's product id for each credit package. A build sets the ids of its own account; a package whose
// id is empty or begins with "TODO" can't be bought.

export type PaymentEnvironment = 'TEST' | 'PRODUCTION';

// Only the pages' build has `import.meta.env`, and the stand-in service also reads this file.
const settings = (import.meta as { env?: Readonly<Record<string, unknown>> }).env ?? {};
const isProduction = settings.NEXT_PUBLIC_CREEM_ENV === 'production';

const PACKAGES = ['CREDITS_50', 'CREDITS_100', 'CREDITS_200', 'CREDITS_400', 'CREDITS_600', 'CREDITS_1000'] as const;

export type CreditPackageId = (typeof PACKAGES)[number];

const readProducts = (environment: PaymentEnvironment) =>
  Object.fromEntries(
    PACKAGES.map((id) => {
      const given = settings[`NEXT_PUBLIC_CREEM_${environment}_${id}`];
      return [id, typeof given === 'string' ? given : `glimbra_${environment}_${id}`.toLowerCase()];
    }),
  ) as Readonly<Record<CreditPackageId, string>>;

/** A build for real payments contains no test products. */
export const CREEM_CREDIT_PACKAGE_PRODUCTS: Readonly<
  Record<PaymentEnvironment, Readonly<Record<CreditPackageId, string>>>
> = {
  TEST: isProduction
    ? (Object.fromEntries(PACKAGES.map((id) => [id, ''])) as Readonly<Record<CreditPackageId, string>>)
    : readProducts('TEST'),
  PRODUCTION: readProducts('PRODUCTION'),
};

export const PAYMENT_ENVIRONMENT: PaymentEnvironment =
  settings.NEXT_PUBLIC_CREEM_ENV === 'test' ? 'TEST' : 'PRODUCTION';

export const ARE_PAYMENTS_DISABLED = settings.NEXT_PUBLIC_PAYMENTS_DISABLED === 'true';
