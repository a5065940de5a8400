/** Sign-in through another company's page, in a separate window, so that the work in this one stays open. */
import { isRecord } from '@/lib/utils/records';
import { type AuthResult, readResult, requestAuth } from './auth-request';
import { announceNewSession } from './change-shared-session';
import { openPopupWindow } from './popup-window';
import { removeUrlSearchParam, URL_PARAM_KEYS } from './url-params';

const { SIGN_IN_WINDOW } = URL_PARAM_KEYS;

export interface ProviderSignIn {
  readonly provider: 'google' | 'github';
  /** The path that the provider's page redirects to. */
  readonly callbackURL: string;
}

/** Opens the provider's page in a new window or, when the browser blocks that, in place of this page. */
export async function signInWithProvider({ provider, callbackURL }: ProviderSignIn): Promise<AuthResult<string>> {
  // Before the request, because browsers allow new windows only right after a click.
  const opened = openPopupWindow('', 'glimbra-sign-in');
  try {
    const request = { provider, callbackURL: opened ? markReturn(callbackURL) : callbackURL };
    const result = readResult(await requestAuth('signInWithProvider', request), readPageUrl);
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
 * Closes this window if it was opened for a provider's page that has now redirected back, and returns whether it did.
 * Other pages load the new session, and keep their work until then, because it may belong to the same user.
 */
export function endProviderWindow(): boolean {
  if (new URLSearchParams(location.search).has(SIGN_IN_WINDOW)) {
    removeUrlSearchParam(SIGN_IN_WINDOW);
    announceNewSession();
    window.close();
  }
  return window.closed;
}

function readPageUrl(data: unknown): string {
  const url = isRecord(data) && typeof data.url === 'string' && URL.parse(data.url, location.href);
  if (!url || !/^https?:$/.test(url.protocol)) throw new Error('The service returned no sign-in page');
  return url.href;
}
