// Sign-in and sign-up for the web edition.
import { createUniqueId } from '@/lib/utils/random-token';
import { toSiteAddress } from '../server/addresses';
import { type Call, json, readFields } from '../server/call';
import { findAccount, requireSession, toSessionCookie } from '../server/http-server';
import { badRequest, conflict, Refusal, unauthorized } from '../server/refusal';
import { open, type Route } from '../server/routes';
import type { Account } from '../state/accounts';
import { toTime } from '../state/clock';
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
      expiresAt: toTime(expiresAt),
      createdAt: toTime(createdAt),
      updatedAt: toTime(createdAt),
      ipAddress: '127.0.0.1',
      userAgent,
    },
  };
}

function startBrowserSession({ state, headers }: Call, account: Account) {
  state.noteSignIn(account);
  const session = state.sessions.start(account, headers['user-agent'] ?? null);
  return json({ user: describeUser(account) }, toSessionCookie(session));
}

function signIn(call: Call) {
  const sent = readFields(call);
  const account = call.state.accounts.findByEmail(sent.text('email'));
  if (account?.password !== sent.text('password')) throw new Refusal(401, 'Invalid email or password');
  return startBrowserSession(call, account);
}

const GIFT = 500;

function signUp(call: Call) {
  const sent = readFields(call);
  const { accounts } = call.state;
  const account = { email: sent.text('email').trim(), password: sent.text('password'), name: sent.text('name').trim() };
  if (accounts.findByEmail(account.email)) throw conflict('User already exists');
  const code = sent.optionalText('invitationCode')?.trim().toUpperCase();
  if (code !== undefined) useInvitation(accounts.list(), code);
  return startBrowserSession(call, accounts.add({ ...account, credits: { free: GIFT } }));
}

function useInvitation(accounts: readonly Account[], code: string): void {
  for (const { invitations } of accounts) {
    const invitation = invitations.codes.find((one) => one.code === code && one.status === 'active');
    if (!invitation) continue;
    invitations.use(invitation);
    return;
  }
  throw badRequest('Invalid invitation code');
}

/** Leads to a page of the service that replaces the provider's. */
function signInWithProvider(call: Call) {
  const sent = readFields(call);
  sent.text('provider');
  const callbackUrl = sent.text('callbackURL');
  const page = toSiteAddress(call, `/auth/provider?callbackURL=${encodeURIComponent(callbackUrl)}`);
  if (!toSiteAddress(call, callbackUrl) || !page) throw badRequest('"callbackURL" must be an address of this site.');
  return { url: page.href };
}

// ------------------------------------------------------------------ passkeys

const TIMEOUT_MS = 60_000;
/** Browsers create passkeys only for host names, not for IP addresses such as 127.0.0.1. */
const SITE = 'localhost';

function createChallenge(call: Call) {
  const action = readFields(call).oneOf('action', ['add', 'sign-in']);
  const challenge = Buffer.from(createUniqueId()).toString('base64url');
  const common = { challenge, timeout: TIMEOUT_MS };
  if (action === 'sign-in') {
    call.state.passkeyChallenges.set(challenge, null);
    return { ...common, rpId: SITE, userVerification: 'preferred', allowCredentials: [] };
  }
  const { account } = requireSession(call.state, call.session);
  call.state.passkeyChallenges.set(challenge, account);
  return {
    ...common,
    rp: { name: 'Glimbra', id: SITE },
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
  const sent = readFields(call);
  const action = sent.oneOf('action', ['add', 'sign-in']);
  const response = sent.record('response');
  const credentialId = typeof response.id === 'string' ? response.id : '';
  const { passkeyChallenges, accounts } = call.state;
  const challenge = readChallenge(response.response);
  const asked = passkeyChallenges.get(challenge);
  passkeyChallenges.delete(challenge);
  if (!credentialId || asked === undefined) throw badRequest('This passkey was not accepted. Please try again.');
  if (action === 'add') {
    const { account } = requireSession(call.state, call.session);
    if (asked !== account) throw unauthorized();
    const id = createUniqueId();
    account.passkeys.set(credentialId, id);
    return { id };
  }
  const owner = accounts.list().find(({ passkeys }) => passkeys.has(credentialId));
  if (!owner || asked !== null) throw new Refusal(401, 'This passkey is not known.');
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
