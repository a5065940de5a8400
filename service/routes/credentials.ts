// A user's password, email address, passkeys and invitation codes.

import { type Call, OK, readFields, type SignedInCall } from '../server/call';
import { badRequest, conflict, notFound, Refusal } from '../server/refusal';
import { open, type Route, signedIn } from '../server/routes';
import { toSiteUrl } from '../server/site-urls';
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';
import { createCode, type Invitation } from '../state/invitations';

export const credentialRoutes: readonly Route[] = [
  open('POST', '/api/auth/request-password-reset', requestPasswordReset),
  signedIn('POST', '/api/auth/change-password', changePassword),
  signedIn('POST', '/api/auth/change-email', changeEmail),
  signedIn('POST', '/api/auth/send-verification-email', sendVerification),
  signedIn('POST', '/api/auth/passkey/delete', deletePasskey),
  signedIn('GET', '/api/auth/invitation/list', ({ account: { invitations, isSystem } }) => ({
    codes: invitations.codes.toReversed().map(describeInvitation),
    stats: { remaining: invitations.remaining },
    isSystemUser: isSystem,
  })),
  signedIn('POST', '/api/auth/invitation/create', ({ account }) => describeInvitation(account.invitations.create())),
  signedIn('POST', '/api/auth/invitation/create-reusable', createReusableInvitation),
  signedIn('POST', '/api/auth/invitation/revoke', (call) => {
    call.account.invitations.revoke(readFields(call).text('codeId'));
    return OK;
  }),
];

function requireSiteUrl(call: Call, name: string, url: string): string {
  const target = toSiteUrl(call, url);
  if (!target) throw badRequest(`"${name}" must be a URL of this site.`);
  return target.href;
}

/** The response is the same for unknown email addresses, so that it doesn't reveal who has an account. */
function requestPasswordReset(call: Call) {
  const fields = readFields(call);
  const url = requireSiteUrl(call, 'redirectTo', fields.text('redirectTo'));
  const account = call.state.accounts.findByEmail(fields.text('email'));
  if (account) call.state.outbox.send({ email: account.email, subject: 'Reset your password', url });
  return OK;
}

function changePassword(call: SignedInCall) {
  const fields = readFields(call);
  const { state, account, session } = call;
  if (fields.text('currentPassword') !== account.password) throw badRequest('Invalid password');
  account.password = fields.text('newPassword');
  if (fields.flag('revokeOtherSessions')) state.sessions.endOthers(account, session);
  return OK;
}

function changeEmail(call: SignedInCall) {
  const fields = readFields(call);
  const email = fields.text('newEmail').trim();
  const { accounts } = call.state;
  const isTaken = () => accounts.findByEmail(email) !== undefined;
  if (isTaken()) throw conflict('This email is already in use');
  mailLink(
    call,
    email,
    'Confirm your new address',
    requireSiteUrl(call, 'callbackURL', fields.text('callbackURL')),
    (account) => {
      // Another account may have taken the email address in the meantime.
      if (isTaken()) throw conflict('This email is already in use');
      account.email = email;
    },
  );
  return OK;
}

const MAIL_INTERVAL_MS = 60_000;

function sendVerification(call: SignedInCall) {
  const { account } = call;
  const fields = readFields(call);
  if (Date.now() - account.verificationSentAt < MAIL_INTERVAL_MS) {
    throw new Refusal(429, 'Please wait a minute before you request another email.');
  }
  mailLink(
    call,
    fields.text('email'),
    'Confirm your address',
    requireSiteUrl(call, 'callbackURL', fields.text('callbackURL')),
    () => {},
  );
  account.verificationSentAt = Date.now();
  return OK;
}

function mailLink(
  call: SignedInCall,
  email: string,
  subject: string,
  callbackUrl: string,
  action: (account: Account) => void,
): void {
  const { account, state } = call;
  const token = state.outbox.createLink({
    callbackUrl,
    open() {
      action(account);
      account.emailVerified = true;
      account.updatedAt = Date.now();
    },
  });
  state.outbox.send({ email, subject, url: requireSiteUrl(call, 'token', `/auth/verify?token=${token}`) });
}

function deletePasskey(call: SignedInCall) {
  const id = readFields(call).text('id');
  const { passkeys } = call.account;
  const [credentialId] = [...passkeys].find(([, passkeyId]) => passkeyId === id) ?? [];
  if (credentialId === undefined) throw notFound('There is no such passkey.');
  passkeys.delete(credentialId);
  return OK;
}

function createReusableInvitation(call: SignedInCall) {
  const { account, state } = call;
  if (!account.isSystem) throw new Refusal(403, 'Your account cannot create reusable codes.');
  const fields = readFields(call);
  const code = fields.optionalText('code')?.toUpperCase() ?? createCode();
  if (!/^[A-Z0-9]{8}$/.test(code)) throw badRequest('A code must have eight letters or digits.');
  const isTaken = state.accounts
    .list()
    .some(({ invitations }) => invitations.codes.some((invitation) => invitation.code === code));
  if (isTaken) throw conflict('This code is already in use.');
  const maxUses = fields.optionalNumber('maxUses') ?? null;
  if (maxUses !== null && !(Number.isInteger(maxUses) && maxUses > 0)) throw badRequest('"maxUses" is not valid.');
  return describeInvitation(account.invitations.add({ code, isReusable: true, maxUses }));
}

const describeInvitation = ({ createdAt, ...invitation }: Invitation) => ({
  ...invitation,
  createdAt: toIsoTime(createdAt),
});
