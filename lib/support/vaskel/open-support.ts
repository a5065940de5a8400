// Opens the support portal in the browser: the public page for a guest, a personal session for a signed-in user.
import { VASKEL_GLIMBRA_PRODUCT_ID, VASKEL_PORTAL_ORIGIN } from '@/config/deployment';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import type { DesktopAuthState, StorageNamespace } from '@/desktop/shared/status';
import { isRecord } from '@/lib/utils/records';

export interface SupportOptions {
  readonly store: {
    getActiveNamespace(): StorageNamespace;
    getAuthState(): Pick<DesktopAuthState, 'user'>;
  } | null;
  readonly remoteApi: { request(request: RemoteApiRequest): Promise<RemoteApiResponse> } | null;
  /** The origin of the public web pages. */
  readonly publicOrigin: string;
  openExternal(url: string): Promise<void>;
}

/** Failures that pages can explain to the user. All others are reported as "unavailable". */
const KNOWN_FAILURES = ['unauthorized', 'email_unverified', 'identity_conflict'];
const UNAVAILABLE = 'support_unavailable';

/** Rejects only with one of four codes as the message, and then opens nothing. */
export async function openDesktopSupport(options: SupportOptions, expectedNamespace?: StorageNamespace): Promise<void> {
  try {
    await options.openExternal(await findSupportUrl(options, expectedNamespace));
  } catch (error) {
    const isKnown = error instanceof Error && KNOWN_FAILURES.includes(error.message);
    throw isKnown ? error : new Error(UNAVAILABLE, { cause: error });
  }
}

async function findSupportUrl(options: SupportOptions, expectedNamespace?: StorageNamespace): Promise<string> {
  const { store, remoteApi, publicOrigin } = options;
  const namespace = store?.getActiveNamespace() ?? 'guest';
  if (expectedNamespace && expectedNamespace !== namespace) throw new Error('unauthorized');
  if (namespace === 'guest') return new URL('/support', publicOrigin).href;
  if (!store || !remoteApi) throw new Error(UNAVAILABLE);

  const email = store.getAuthState().user?.email;
  const response = await remoteApi.request({
    url: '/api/support/session',
    method: 'POST',
    headers: {},
    body: { kind: 'empty' },
    expectedNamespace: namespace,
  });
  if (!response.ok) console.warn(`[DesktopSupport] HTTP ${response.status}`);
  const body: unknown = JSON.parse(new TextDecoder().decode(response.data));
  // The session belongs to the user who was signed in when it was requested.
  if (store.getActiveNamespace() !== namespace || store.getAuthState().user?.email !== email) {
    throw new Error('unauthorized');
  }
  if (!isRecord(body)) throw new Error(UNAVAILABLE);
  if (!response.ok) {
    const isKnown = body.error === 'email_unverified' || body.error === 'identity_conflict';
    throw new Error(isKnown ? String(body.error) : UNAVAILABLE);
  }
  return checkPortalUrl(body.url);
}

/** The URL contains a sign-in token, so it may only lead to our own portal, with the token in the fragment. */
function checkPortalUrl(value: unknown): string {
  const url = new URL(String(value));
  const isPortal =
    typeof value === 'string' &&
    url.origin === VASKEL_PORTAL_ORIGIN &&
    url.username === '' &&
    url.password === '' &&
    url.pathname === '/' &&
    url.searchParams.get('productId') === VASKEL_GLIMBRA_PRODUCT_ID &&
    !url.searchParams.has('token') &&
    Boolean(new URLSearchParams(url.hash.slice(1)).get('token'));
  if (!isPortal) throw new Error(UNAVAILABLE);
  return url.href;
}
