/** Query parameters of the URL to which a payment, an invitation or a sign-in returns. */
export const URL_PARAM_KEYS = {
  REF: 'ref',
  SUBSCRIPTION_SUCCESS: 'subscription_success',
  CREDITS_SUCCESS: 'credits_success',
  CHECKOUT_ID: 'checkout_id',
  /** Marks a window that was opened only for signing in. */
  SIGN_IN_WINDOW: 'sign_in_window',
} as const;

/** Removes a query parameter from the URL without adding a history entry. Returns the remaining path and query. */
export function removeUrlSearchParam(key: string): string {
  const { pathname, search } = location;
  const params = new URLSearchParams(search);
  if (!params.has(key)) return pathname + search;
  params.delete(key);
  const rest = params.size > 0 ? `${pathname}?${params}` : pathname;
  history.replaceState({}, '', rest);
  return rest;
}
