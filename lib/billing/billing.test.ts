/*
 * Checks the billing helpers with fixed inputs: the bonus arithmetic, the product lookup, the
 * parsing of the service's packages and the text of a plan's features.
 */
import { expect, test, vi } from 'vitest';
import { calculateCreditPackageBonus, getCreditPackageProductId, parseCreditPackages } from './credit-packages';
import { SUBSCRIPTION_PLANS } from './plans';

// For 600 credits plus 170, the share of 28.33 percent rounds to 28; 20 points less leave 8
// percent, which is 48 credits.
test.each([
  [200, 40, true, 20, 40],
  [200, 40, false, 0, 0],
  [1000, 300, true, 30, 300],
  [1000, 300, false, 10, 100],
  [600, 170, false, 8, 48],
  [0, 10, false, 0, 0],
])(
  'for %d credits plus %d (subscriber: %s), the bonus is %d percent or %d credits',
  (credits, bonus, isSubscriber, bonusPercent, bonusCredits) => {
    const found = calculateCreditPackageBonus({ credits, bonusCredits: bonus }, isSubscriber);
    expect(found).toEqual({ bonusPercent, bonusCredits });
  },
);

test('only the six packages can be bought', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(getCreditPackageProductId({ id: 'CREDITS_200' })).toEqual(expect.any(String));
  // An object inherits `constructor`, so a lookup without the check for own keys would find a
  // function here.
  for (const id of ['CREDITS_75', 'constructor']) expect(getCreditPackageProductId({ id })).toBeNull();
});

test('parses the packages that the service sends, and leaves out invalid ones', () => {
  expect(parseCreditPackages({ tiers: [{ credits: 50, price: 5 }, { displayName: 'x' }, null] })).toEqual([
    { id: 'CREDITS_50', displayName: '50 Credits', description: '', credits: 50, bonusCredits: 0, price: 5 },
  ]);
  expect(parseCreditPackages('<html>')).toEqual([]);
});

test('a plan lists its features', () => {
  // 180 credits give 180 images only while the model's price, or its fallback, is 1 credit.
  expect(SUBSCRIPTION_PLANS[200].features).toEqual([
    '180 icon generations per month',
    'Up to 12 concurrent AI generation tasks',
    'Generate up to 4 images per batch',
    'High priority AI task queue',
    `Unlimited Cloud Sync (up to ${(10_000).toLocaleString()} items)`,
    'Priority support',
  ]);
});
