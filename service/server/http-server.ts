// Receives requests, applies the rules common to all of them, and passes them to their routes.
import { createHash } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Account } from '../state/accounts';
import type { ServiceState } from '../state/service-state';
import { SESSION_SECONDS, type Session } from '../state/sessions';
import { type Call, json, Reply } from './call';
import type { FaultInjector } from './fault-injector';
import { Fields } from './fields';
import { badRequest, notFound, Refusal, revokedDevice, unauthorized } from './refusal';
import type { RequestLog } from './request-log';
import { findRoute, type Route } from './routes';
import { isLocalUrl } from './site-urls';
import { checkVersion } from './versions';

const BODY_LIMIT = 200 * 1024 * 1024;
const SESSION_COOKIE = 'glimbra_session';

export interface ServerParts {
  readonly routes: readonly Route[];
  readonly faults: FaultInjector;
  readonly log: RequestLog;
  /** Returns a new state after each reset. */
  readonly getState: () => ServiceState;
}

/**
 * Errors of handlers become replies in handleRequest. What arrives here failed outside its try
 * block, mostly while sending.
 */
export function createHttpServer(parts: ServerParts): Server {
  return createServer((request, response) => {
    handleRequest(parts, request, response).catch((error: unknown) => {
      // Either the client has disconnected, or part of the response was already sent, so no error can be sent.
      if (!response.headersSent && !response.destroyed) console.error(error);
      response.destroy();
    });
  });
}

async function handleRequest(parts: ServerParts, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { faults, log } = parts;
  const url = readUrl(request);
  // HEAD requests run the GET route; Node itself leaves out the body of the response.
  const method = request.method === 'HEAD' ? 'GET' : (request.method ?? 'GET');
  let reply: Reply;
  try {
    // Comes first, so a refused caller's request is neither read, logged nor counted against a
    // planned response.
    checkCaller(request);
    const body = await readBody(request);
    const isHandle = url.pathname.startsWith('/test/');
    // Requests to /test/ stay out of the log, but planned delays and responses apply to them as
    // well.
    if (!isHandle) log.add(method, url, request.headers, body);
    await faults.wait(method, url.pathname);
    const planned = faults.takeResponse(method, url.pathname);
    // Only defined here, not run: a planned response without afterEffect must keep the handler
    // from having any effect.
    const runHandler = () => dispatch(parts, request, response, { method, url, body });
    if (planned?.afterEffect) await runHandler().catch(() => {}); // the client must not see a refusal, either
    if (planned?.reply === 'cut') {
      request.socket.destroy();
      return;
    }
    // After an afterEffect run, the planned reply is set, so the handler can't run a second time.
    reply = planned?.reply ?? (await runHandler());
  } catch (error) {
    reply = toReply(error);
  }
  await send(response, reply);
}

/** Accepts requests only from this machine, and none from other web sites in the user's browser. */
export function checkCaller({ headers }: IncomingMessage): void {
  const origin = headers.origin;
  // Clients other than browsers often send no Origin, so its absence is accepted. The Host is
  // checked as well because a foreign host name can resolve to this machine.
  if (isLocalUrl(`http://${headers.host}`) && (origin === undefined || isLocalUrl(origin))) return;
  throw new Refusal(403, 'This service only accepts requests from this machine.');
}

export const readUrl = (request: IncomingMessage): URL => {
  const path = request.url ?? '/';
  // The host is a placeholder, since only path and query matter later. A target that isn't a path,
  // such as "*", is treated as "/".
  return new URL(path.startsWith('/') ? `http://localhost${path}` : 'http://localhost/');
};

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request) {
    // Counting goes on past the limit while the parts are dropped, so memory use stays bounded. A
    // body of exactly BODY_LIMIT bytes is accepted.
    size += part.length;
    // Reads and discards the rest because a client that is still sending wouldn't see the response.
    if (size <= BODY_LIMIT) parts.push(part);
  }
  if (size > BODY_LIMIT) throw new Refusal(413, 'The request is too large.');
  return Buffer.concat(parts);
}

interface ReceivedRequest {
  readonly method: string;
  readonly url: URL;
  readonly body: Buffer;
}

async function dispatch(
  { routes, getState }: ServerParts,
  { headers }: IncomingMessage,
  response: ServerResponse,
  { method, url, body }: ReceivedRequest,
): Promise<Reply> {
  verifyChecksum(headers['x-request-checksum'], body);
  // As most frameworks do.
  const isJson = headers['content-type']?.startsWith('application/json');
  if (isJson && body.length === 0 && method !== 'GET') throw badRequest('The JSON is missing.');
  // Fetched once per request, so that session and account come from the same state even if a reset
  // happens meanwhile.
  const state = getState();
  const session = findSession(state, headers.cookie);
  const found = findRoute(routes, method, url.pathname);
  const disconnect = new AbortController();
  // Registered before the handler runs, so a disconnect during its work reaches it through
  // call.signal.
  response.once('close', () => disconnect.abort());
  const call: Call = {
    state,
    method,
    path: url.pathname,
    query: Fields.fromQuery(url.searchParams),
    params: found?.params ?? {},
    headers,
    body,
    signal: disconnect.signal,
    session,
  };
  const route = found?.route;
  // Open routes run before the session is required. Their handlers may get a null session, and
  // neither prepare nor recordUse is called for them.
  if (route?.isOpen) return toJson(await route.handler(call));
  if (!route && !url.pathname.startsWith('/api/')) throw notFound('There is no such page.');
  const { account, ...signedIn } = requireSession(state, session);
  await state.prepare(account);
  state.sessions.recordUse(signedIn.session);
  // Comes after requireSession, so guests asking for an unknown API path are told to sign in, and
  // only signed-in users learn that it doesn't exist.
  if (!route) throw notFound();
  if (route.isPaid) checkVersion(state.versionPolicy, headers);
  // The checked session replaces the nullable one in the call, which makes it a SignedInCall.
  return toJson(await route.handler({ ...call, ...signedIn, account }));
}

const toJson = (result: unknown): Reply => (result instanceof Reply ? result : json(result));

function verifyChecksum(expected: string | string[] | undefined, body: Buffer): void {
  // Without the header nothing is checked. The comparison is exact, so the digest must be in
  // lower-case hexadecimal.
  if (expected === undefined || expected === createHash('sha256').update(body).digest('hex')) return;
  throw badRequest('The request is incomplete or damaged.');
}

/**
 * From "a=1; b=2" this makes the pairs a, 1 and b, 2 and takes the value beside the session
 * cookie's name. Splitting at each "=" means that a token must not contain one.
 */
export function findSession(state: ServiceState, cookies: string | undefined): Session | null {
  const token = cookies
    ?.split(';')
    .map((cookie) => cookie.trim().split('='))
    .find(([name]) => name === SESSION_COOKIE)?.[1];
  return state.sessions.find(token) ?? null;
}

/** Undefined for guests, and for users whose device was revoked. */
export const findAccount = ({ accounts, sessions }: ServiceState, session: Session | null): Account | undefined =>
  session && !sessions.isRevoked(session) ? accounts.get(session.accountId) : undefined;

/**
 * A missing session or account is tested first, because isRevoked needs a session. That refusal
 * also makes the browser drop its cookie.
 */
export function requireSession(state: ServiceState, session: Session | null) {
  const account = session && state.accounts.get(session.accountId);
  if (!account) throw unauthorized(ENDED_SESSION_COOKIE); // as many frameworks do
  if (state.sessions.isRevoked(session)) throw revokedDevice();
  return { session, account };
}

export const toSessionCookie = ({ token }: Session): Record<string, string> => ({
  'Set-Cookie': `${SESSION_COOKIE}=${token}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${SESSION_SECONDS}`,
});

/**
 * Name and path must match those in toSessionCookie, or the browser would keep the old cookie.
 */
export const ENDED_SESSION_COOKIE = {
  'Set-Cookie': `${SESSION_COOKIE}=; Path=/; HttpOnly; SameSite=Lax; Max-Age=0`,
} as const;

/**
 * A Refusal carries its own status, headers and body. Any other error is logged, and the client
 * gets only a general message with status 500.
 */
export function toReply(error: unknown): Reply {
  if (error instanceof Refusal) {
    return new Reply(
      JSON.stringify(error.body),
      { 'Content-Type': 'application/json', ...error.headers },
      error.status,
    );
  }
  console.error(error);
  const message = 'The service failed.';
  return new Reply(JSON.stringify({ error: message, message }), { 'Content-Type': 'application/json' }, 500);
}

async function send(response: ServerResponse, { status, headers, body }: Reply): Promise<void> {
  // The reply's headers come last, so a route can replace a default such as Cache-Control. The
  // length is counted in bytes, since "é" is one character but two bytes; streams get none because
  // their size is unknown here.
  response.writeHead(status, {
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    ...(!(body instanceof Readable) && { 'Content-Length': Buffer.byteLength(body) }),
    ...headers,
  });
  // Waits for the stream to end. If it fails or the client leaves, the rejection reaches
  // createHttpServer, which destroys the response.
  if (body instanceof Readable) await pipeline(body, response);
  else response.end(body);
}
