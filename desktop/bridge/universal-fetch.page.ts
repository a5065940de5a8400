/** `fetch` for the remote service. In the desktop application the host makes the request: only it has the session. */
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { type StorageNamespace, toStorageNamespace } from '@/desktop/shared/status';
import { fetchAgentStream } from './agent-stream.page';
import { getDesktopBridge } from './client.page';
import { encodeBody } from './request-body.page';
import { toResponse } from './response.page';

export interface UniversalFetchOptions extends RequestInit {
  /** The account that the request belongs to; the current one when absent. */
  readonly expectedNamespace?: StorageNamespace;
  /**
   * A page without a host may learn only by this request that its session has run out. Then it is made again once the
   * same user is back, as the host does it by itself. All that only reads the account's data waits like this.
   */
  readonly waitsForUser?: boolean;
  /** The host renews a session that has run out, but leaves it to the caller to make the request again. */
  readonly isSentOnce?: boolean;
  /** How long a page without a host waits for each answer. The host has limits of its own. */
  readonly answerLimitMs?: number;
}

/** What a page without a host knows of its session. */
export interface PageSessionGuard {
  readonly getNamespace: () => StorageNamespace;
  /** From then on, only requests for another one leave the page. */
  readonly hasEnded: () => boolean;
  /** Resolves when it is known whether the session has ended. */
  readonly onUnauthorized: () => Promise<void>;
  /** Whether the user of an ended session has come back. */
  readonly untilReturn: () => Promise<boolean>;
}

let pageSession: PageSessionGuard | null = null;

/** Has requests of a page without a host refused once their account is gone, as the host does it. */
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
  const answer = await bridge.api.request(remoteRequest);
  signal?.throwIfAborted();
  return toResponse(answer, answer.data);
}

async function fetchInPage(input: RequestInfo | URL, options: UniversalFetchOptions): Promise<Response> {
  const session = pageSession;
  if (!session) return fetchInTime(input, options);
  const { expectedNamespace, waitsForUser, isSentOnce: _, ...init } = options;
  const method = options.method ?? (input instanceof Request ? input.method : 'GET');
  if (expectedNamespace && session.getNamespace() !== expectedNamespace) {
    throw new Error('Desktop account changed during sync');
  }
  const { pathname } = new URL(input instanceof Request ? input.url : input, location.href);
  const isForUser = !pathname.startsWith('/api/auth/');
  // Another tab may have let somebody else in: nothing goes out under that account.
  const response = session.hasEnded() && isForUser ? refuse() : await fetchInTime(input, init);
  if (response.status !== 401) return response;
  const learning = session.onUnauthorized();
  if (!waitsForUser && !(method === 'GET' && isForUser)) return response;
  await learning;
  return (await session.untilReturn()) ? fetchInPage(input, options) : response;
}

/** Fails as without a network when the answer isn't whole in time. */
async function fetchInTime(input: RequestInfo | URL, options: UniversalFetchOptions): Promise<Response> {
  const { answerLimitMs, ...init } = options;
  if (answerLimitMs === undefined) return fetch(input, init);
  const controller = new AbortController();
  const { signal } = init;
  signal?.addEventListener('abort', () => controller.abort(signal.reason), { once: true });
  setTimeout(() => controller.abort(new TypeError('Failed to fetch')), answerLimitMs);
  return fetch(input, { ...init, signal: controller.signal });
}

const refuse = () => Response.json({ error: 'Unauthorized', message: 'Please sign in.' }, { status: 401 });

/** Names in lower case; where both give a header, the options win. */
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
