/** Describes the checkout from which the user returns to the application. */
export interface DesktopPaymentReturn {
  readonly kind: 'subscription' | 'credits';
  readonly checkoutId: string;
}
