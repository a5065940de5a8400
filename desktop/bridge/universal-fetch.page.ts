/** `fetch` for the remote service. In the desktop application the host makes the request: only it has the session. */
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { type StorageNamespace, toStorageNamespace } from '@/desktop/shared/status';
import { fetchAgentStream } from './agent-stream.page';
import { getDesktopBridge } from './client.page';
import { encodeBody } from './request-body.page';
import { toResponse } from './response.page';

export interface UniversalFetchOptions extends RequestInit {
  /** The account that the request belongs to. Defaults to the current account. */
  readonly expectedNamespace?: StorageNamespace;
  /**
   * For pages without a host: if the session has expired, retries the request once the same user has signed in again.
   * GET requests for the account's data are always retried. The host retries by itself.
   */
  readonly retriesAfterSignIn?: boolean;
  /** The host renews an expired session, but leaves it to the caller to retry the request. */
  readonly isSentOnce?: boolean;
  /** The timeout for each response in pages without a host. The host has its own timeouts. */
  readonly responseTimeoutMs?: number;
}

/** The session of a page without a host. */
export interface PageSessionGuard {
  readonly getNamespace: () => StorageNamespace;
  /** Whether the session has ended. Then only requests to `/api/auth/` leave the page. */
  readonly hasEnded: () => boolean;
  /** Called after a 401. Resolves when it is known whether the session has ended. */
  readonly onUnauthorized: () => Promise<void>;
  /** Resolves to whether the same user has signed in again after the session ended. */
  readonly waitForSignIn: () => Promise<boolean>;
}

let pageSession: PageSessionGuard | null = null;

/** For pages without a host: sets the guard that refuses requests after the session has ended or the user changed. */
export function guardPageRequests(guard: PageSessionGuard | null): void {
  pageSession = guard;
}

export async function universalFetch(input: RequestInfo | URL, options: UniversalFetchOptions = {}): Promise<Response> {
  const request = input instanceof Request ? input : null;
  const signal = options.signal ?? request?.signal;
  signal?.throwIfAborted();

  const bridge = getDesktopBridge();
  if (!bridge) return fetchInPage(input, options);

  const { auth } = await bridge.app.getStatus();
  const url = new URL(request ? request.url : String(input), location.href);
  const remoteRequest: RemoteApiRequest = {
    url: url.origin === location.origin ? url.pathname + url.search : url.href,
    method: options.method ?? request?.method ?? 'GET',
    headers: mergeHeaders(request?.headers, options.headers),
    body: await encodeBody(options.body ?? (request && (await copyBody(request)))),
    expectedNamespace: options.expectedNamespace ?? toStorageNamespace(auth),
    ...(options.isSentOnce && { isSentOnce: true }),
  };
  signal?.throwIfAborted();

  if (url.pathname === '/api/agent/chat' && remoteRequest.method === 'POST') {
    return fetchAgentStream(bridge.api, remoteRequest, signal);
  }
  const response = await bridge.api.request(remoteRequest);
  signal?.throwIfAborted();
  return toResponse(response, response.data);
}

async function fetchInPage(input: RequestInfo | URL, options: UniversalFetchOptions): Promise<Response> {
  const session = pageSession;
  if (!session) return fetchWithTimeout(input, options);
  const { expectedNamespace, retriesAfterSignIn, isSentOnce: _, ...init } = options;
  const method = options.method ?? (input instanceof Request ? input.method : 'GET');
  if (expectedNamespace && session.getNamespace() !== expectedNamespace) {
    throw new Error('Desktop account changed during sync');
  }
  const { pathname } = new URL(input instanceof Request ? input.url : input, location.href);
  const isForUser = !pathname.startsWith('/api/auth/');
  // Another tab may have signed in a different user: nothing may be sent under that account.
  const response = session.hasEnded() && isForUser ? refuse() : await fetchWithTimeout(input, init);
  if (response.status !== 401) return response;
  const sessionCheck = session.onUnauthorized();
  if (!retriesAfterSignIn && !(method === 'GET' && isForUser)) return response;
  await sessionCheck;
  return (await session.waitForSignIn()) ? fetchInPage(input, options) : response;
}

/** Fails like a lost connection when the response isn't complete in time. */
async function fetchWithTimeout(input: RequestInfo | URL, options: UniversalFetchOptions): Promise<Response> {
  const { responseTimeoutMs, ...init } = options;
  if (responseTimeoutMs === undefined) return fetch(input, init);
  const controller = new AbortController();
  const { signal } = init;
  signal?.addEventListener('abort', () => controller.abort(signal.reason), { once: true });
  setTimeout(() => controller.abort(new TypeError('Failed to fetch')), responseTimeoutMs);
  return fetch(input, { ...init, signal: controller.signal });
}

const refuse = () => Response.json({ error: 'Unauthorized', message: 'Please sign in.' }, { status: 401 });

/** Returns lower-case names. If both have a header, the options win. */
function mergeHeaders(own: HeadersInit | undefined, options: HeadersInit | undefined): Record<string, string> {
  const headers = new Headers(own);
  new Headers(options).forEach((value, name) => {
    headers.set(name, value);
  });
  return Object.fromEntries(headers);
}

async function copyBody(request: Request): Promise<Blob | null> {
  return request.body && request.clone().blob();
}
