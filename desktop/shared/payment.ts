/** The user comes back from the payment provider's checkout. */
export interface DesktopPaymentReturn {
  readonly kind: 'subscription' | 'credits';
  readonly checkoutId: string;
}
