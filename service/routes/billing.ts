import { type Route, signedIn } from '../server/routes';

export const billingRoutes: readonly Route[] = [
  signedIn('GET', '/api/subscription', ({ account: { tier } }) => ({
    subscription: tier === null ? null : { tier, status: 'active' },
  })),
  signedIn('GET', '/api/credits/balance', ({ account: { wallet } }) => {
    const { free, subscription, bonus, purchased } = wallet.amounts;
    return {
      credits: wallet.balance,
      freeCredits: free,
      subscriptionCredits: subscription,
      bonusCredits: bonus,
      purchasedCredits: purchased,
    };
  }),
];
