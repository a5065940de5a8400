/** What the page's address says when the user comes back from a payment, an invitation or a sign-in. */
export const URL_PARAM_KEYS = {
  REF: 'ref',
  SUBSCRIPTION_SUCCESS: 'subscription_success',
  CREDITS_SUCCESS: 'credits_success',
  CHECKOUT_ID: 'checkout_id',
  /** This window was only opened to sign in. */
  SIGN_IN_WINDOW: 'sign_in_window',
} as const;

/** Takes a key out of the address, without a new history entry, and gives the path and query that are left. */
export function removeUrlSearchParam(key: string): string {
  const { pathname, search } = location;
  const params = new URLSearchParams(search);
  if (!params.has(key)) return pathname + search;
  params.delete(key);
  const rest = params.size > 0 ? `${pathname}?${params}` : pathname;
  history.replaceState({}, '', rest);
  return rest;
}
