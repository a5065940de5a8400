/** Sends requests to the service's sign-in endpoints. In the desktop application, the host adds the session. */
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { readFields, readRefusalSentence } from '@/lib/utils/refusal';

const BASE_PATH = '/api/auth';

const ENDPOINTS = {
  session: ['GET', '/session'],
  signInWithEmail: ['POST', '/sign-in/email'],
  signInWithProvider: ['POST', '/sign-in/social'],
  signUpWithEmail: ['POST', '/sign-up/email'],
  signOut: ['POST', '/sign-out'],
  passkeyOptions: ['POST', '/passkey/options'],
  verifyPasskey: ['POST', '/passkey/verify'],
  deletePasskey: ['POST', '/passkey/delete'],
  requestPasswordReset: ['POST', '/request-password-reset'],
  changePassword: ['POST', '/change-password'],
  changeEmail: ['POST', '/change-email'],
  sendVerificationEmail: ['POST', '/send-verification-email'],
  listInvitations: ['GET', '/invitation/list'],
  createInvitation: ['POST', '/invitation/create'],
  createReusableInvitation: ['POST', '/invitation/create-reusable'],
  revokeInvitation: ['POST', '/invitation/revoke'],
} as const satisfies Record<string, readonly ['GET' | 'POST', string]>;

export interface AuthError {
  /** Shown to the user. Empty when the service gave no reason. */
  readonly message: string;
  /** The HTTP status. */
  readonly status: number;
}

export type AuthResult<Data = unknown> =
  { readonly data: Data; readonly error: null } | { readonly data: null; readonly error: AuthError };

export interface AuthRequestOptions {
  /** Such as `x-captcha-response`, which proves that the user is a person. */
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal;
}

/** Resolves to an error when the service refuses. Rejects when there is no response, or one that can't be parsed. */
export async function requestAuth(
  endpoint: keyof typeof ENDPOINTS,
  body?: object,
  { headers, signal }: AuthRequestOptions = {},
): Promise<AuthResult> {
  const [method, path] = ENDPOINTS[endpoint];
  const response = await universalFetch(BASE_PATH + path, {
    method,
    cache: 'no-store',
    credentials: 'include',
    headers: { ...(body && { 'Content-Type': 'application/json' }), ...headers },
    body: body && JSON.stringify(body),
    signal,
  });
  if (response.ok) return { data: await response.json(), error: null };
  const message = readRefusalSentence(await readFields(response)) ?? '';
  return { data: null, error: { message, status: response.status } };
}

/** Parses the data of a successful result. */
export function readResult<Data>(result: AuthResult, read: (data: unknown) => Data): AuthResult<Data> {
  return result.error ? result : { data: read(result.data), error: null };
}
