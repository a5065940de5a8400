/**
 * Signing in with an account of another company, on that company's own page. It gets a window of its own, so that the
 * work in this one stays open.
 */
import { isRecord } from '@/lib/utils/records';
import { type AuthResult, readResult, requestAuth } from './auth-request';
import { tellSessionBegun } from './change-shared-session';
import { openOwnWindow } from './own-window';
import { removeUrlSearchParam, URL_PARAM_KEYS } from './url-params';

const { SIGN_IN_WINDOW } = URL_PARAM_KEYS;

export interface ProviderSignIn {
  readonly provider: 'google' | 'github';
  /** The path to which the provider's page leads back. */
  readonly callbackURL: string;
}

/** Opens the provider's page. Where the browser allows no window, this page is left for it. */
export async function signInWithProvider({ provider, callbackURL }: ProviderSignIn): Promise<AuthResult<string>> {
  // Before the request, as long as the click counts.
  const opened = openOwnWindow('', 'glimbra-sign-in');
  try {
    const request = { provider, callbackURL: opened ? markReturn(callbackURL) : callbackURL };
    const result = readResult(await requestAuth('signInWithProvider', request), readPageAddress);
    if (result.error) opened?.close();
    else if (opened) opened.location.replace(result.data);
    else location.assign(result.data);
    return result;
  } catch (error) {
    opened?.close();
    throw error;
  }
}

function markReturn(path: string): string {
  const { pathname, searchParams, hash } = new URL(path, location.origin);
  searchParams.set(SIGN_IN_WINDOW, 'true');
  return `${pathname}?${searchParams}${hash}`;
}

/**
 * Closes this page when a provider has led back to it in such a window, and tells whether it did. The other pages learn
 * who is there now, and drop nothing before: they may hold the work of the one who has come back.
 */
export function endProviderWindow(): boolean {
  if (new URLSearchParams(location.search).has(SIGN_IN_WINDOW)) {
    removeUrlSearchParam(SIGN_IN_WINDOW);
    tellSessionBegun();
    window.close();
  }
  return window.closed;
}

function readPageAddress(answer: unknown): string {
  const address = isRecord(answer) && typeof answer.url === 'string' && URL.parse(answer.url, location.href);
  if (!address || !/^https?:$/.test(address.protocol)) throw new Error('The service named no page to sign in');
  return address.href;
}
