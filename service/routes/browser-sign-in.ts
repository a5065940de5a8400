// Sign-in and sign-up for the web edition.
import { createUniqueId } from '@/lib/utils/random-token';
import { type Call, json, readFields } from '../server/call';
import { findAccount, requireSession, toSessionCookie } from '../server/http-server';
import { badRequest, conflict, Refusal, unauthorized } from '../server/refusal';
import { open, type Route } from '../server/routes';
import { toSiteUrl } from '../server/site-urls';
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';
import { describeUser } from './user-record';

export const browserSignInRoutes: readonly Route[] = [
  open('GET', '/api/auth/config', () => ({
    emailAndPassword: { enabled: true },
    socialProviders: {},
    captcha: { enabled: false },
    email: { configured: true, autoVerify: true },
    invitation: { required: false },
  })),
  open('GET', '/api/auth/session', getSession),
  open('POST', '/api/auth/sign-in/email', signIn),
  open('POST', '/api/auth/sign-up/email', signUp),
  open('POST', '/api/auth/sign-in/social', signInWithProvider),
  open('POST', '/api/auth/passkey/options', createChallenge),
  open('POST', '/api/auth/passkey/verify', verifyPasskey),
];

function getSession({ state, session }: Call) {
  const account = findAccount(state, session);
  if (!session || !account) return null;
  const { id, createdAt, expiresAt, userAgent } = session;
  return {
    user: describeUser(account),
    session: {
      id,
      userId: account.id,
      expiresAt: toIsoTime(expiresAt),
      createdAt: toIsoTime(createdAt),
      updatedAt: toIsoTime(createdAt),
      ipAddress: '127.0.0.1',
      userAgent,
    },
  };
}

function startBrowserSession({ state, headers }: Call, account: Account) {
  state.recordSignIn(account);
  const session = state.sessions.start(account, headers['user-agent'] ?? null);
  return json({ user: describeUser(account) }, toSessionCookie(session));
}

function signIn(call: Call) {
  const fields = readFields(call);
  const account = call.state.accounts.findByEmail(fields.text('email'));
  if (account?.password !== fields.text('password')) throw new Refusal(401, 'Invalid email or password');
  return startBrowserSession(call, account);
}

const WELCOME_CREDITS = 500;

function signUp(call: Call) {
  const fields = readFields(call);
  const { accounts } = call.state;
  const account = {
    email: fields.text('email').trim(),
    password: fields.text('password'),
    name: fields.text('name').trim(),
  };
  if (accounts.findByEmail(account.email)) throw conflict('User already exists');
  const code = fields.optionalText('invitationCode')?.trim().toUpperCase();
  if (code !== undefined) redeemInvitation(accounts.list(), code);
  return startBrowserSession(call, accounts.add({ ...account, credits: { free: WELCOME_CREDITS } }));
}

function redeemInvitation(accounts: readonly Account[], code: string): void {
  for (const { invitations } of accounts) {
    const invitation = invitations.codes.find((candidate) => candidate.code === code && candidate.status === 'active');
    if (!invitation) continue;
    invitations.redeem(invitation);
    return;
  }
  throw badRequest('Invalid invitation code');
}

/** Leads to a page of the service that replaces the provider's. */
function signInWithProvider(call: Call) {
  const fields = readFields(call);
  fields.text('provider');
  const callbackUrl = fields.text('callbackURL');
  const page = toSiteUrl(call, `/auth/provider?callbackURL=${encodeURIComponent(callbackUrl)}`);
  if (!toSiteUrl(call, callbackUrl) || !page) throw badRequest('"callbackURL" must be a URL of this site.');
  return { url: page.href };
}

// ------------------------------------------------------------------ passkeys

const TIMEOUT_MS = 60_000;
/** Browsers create passkeys only for host names, not for IP addresses such as 127.0.0.1. */
const RELYING_PARTY_ID = 'localhost';

function createChallenge(call: Call) {
  const action = readFields(call).oneOf('action', ['add', 'sign-in']);
  const challenge = Buffer.from(createUniqueId()).toString('base64url');
  const common = { challenge, timeout: TIMEOUT_MS };
  if (action === 'sign-in') {
    call.state.passkeyChallenges.set(challenge, null);
    return { ...common, rpId: RELYING_PARTY_ID, userVerification: 'preferred', allowCredentials: [] };
  }
  const { account } = requireSession(call.state, call.session);
  call.state.passkeyChallenges.set(challenge, account);
  return {
    ...common,
    rp: { name: 'Glimbra', id: RELYING_PARTY_ID },
    user: { id: Buffer.from(account.id).toString('base64url'), name: account.email, displayName: account.name },
    pubKeyCredParams: [
      { type: 'public-key', alg: -7 },
      { type: 'public-key', alg: -257 },
    ],
    excludeCredentials: [...account.passkeys.keys()].map((id) => ({ type: 'public-key', id })),
    authenticatorSelection: { residentKey: 'required', userVerification: 'preferred' },
    attestation: 'none',
  };
}

/** Checks only the challenge and the id, not the signature. */
function verifyPasskey(call: Call) {
  const fields = readFields(call);
  const action = fields.oneOf('action', ['add', 'sign-in']);
  const response = fields.record('response');
  const credentialId = typeof response.id === 'string' ? response.id : '';
  const { passkeyChallenges, accounts } = call.state;
  const challenge = readChallenge(response.response);
  const challengedAccount = passkeyChallenges.get(challenge);
  passkeyChallenges.delete(challenge);
  if (!credentialId || challengedAccount === undefined)
    throw badRequest('This passkey was not accepted. Please try again.');
  if (action === 'add') {
    const { account } = requireSession(call.state, call.session);
    if (challengedAccount !== account) throw unauthorized();
    const id = createUniqueId();
    account.passkeys.set(credentialId, id);
    return { id };
  }
  const owner = accounts.list().find(({ passkeys }) => passkeys.has(credentialId));
  if (!owner || challengedAccount !== null) throw new Refusal(401, 'This passkey is unknown.');
  return startBrowserSession(call, owner);
}

function readChallenge(response: unknown): string {
  try {
    const { clientDataJSON } = response as { clientDataJSON: string };
    const { challenge } = JSON.parse(Buffer.from(clientDataJSON, 'base64url').toString('utf8'));
    return String(challenge);
  } catch {
    return '';
  }
}
