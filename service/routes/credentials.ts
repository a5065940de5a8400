// A user's password, email address, passkeys and invitation codes.
import { toSiteAddress } from '../server/addresses';
import { type Call, OK, readFields, type SignedInCall } from '../server/call';
import { badRequest, conflict, notFound, Refusal } from '../server/refusal';
import { open, type Route, signedIn } from '../server/routes';
import type { Account } from '../state/accounts';
import { toTime } from '../state/clock';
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

function toAddress(call: Call, name: string, address: string): string {
  const target = toSiteAddress(call, address);
  if (!target) throw badRequest(`"${name}" must be an address of this site.`);
  return target.href;
}

/** The response is the same for unknown addresses, so that it doesn't reveal who has an account. */
function requestPasswordReset(call: Call) {
  const sent = readFields(call);
  const url = toAddress(call, 'redirectTo', sent.text('redirectTo'));
  const account = call.state.accounts.findByEmail(sent.text('email'));
  if (account) call.state.outbox.send({ email: account.email, subject: 'Reset your password', url });
  return OK;
}

function changePassword(call: SignedInCall) {
  const sent = readFields(call);
  const { state, account, session } = call;
  if (sent.text('currentPassword') !== account.password) throw badRequest('Invalid password');
  account.password = sent.text('newPassword');
  if (sent.flag('revokeOtherSessions')) state.sessions.endOthers(account, session);
  return OK;
}

function changeEmail(call: SignedInCall) {
  const sent = readFields(call);
  const email = sent.text('newEmail').trim();
  const { accounts } = call.state;
  const isTaken = () => accounts.findByEmail(email) !== undefined;
  if (isTaken()) throw conflict('This email is already in use');
  mailLink(
    call,
    email,
    'Confirm your new address',
    toAddress(call, 'callbackURL', sent.text('callbackURL')),
    (account) => {
      // Another account may have taken the address in the meantime.
      if (isTaken()) throw conflict('This email is already in use');
      account.email = email;
    },
  );
  return OK;
}

const MAIL_INTERVAL_MS = 60_000;

function sendVerification(call: SignedInCall) {
  const { account } = call;
  const sent = readFields(call);
  if (Date.now() - account.verificationSentAt < MAIL_INTERVAL_MS) {
    throw new Refusal(429, 'Please wait a minute before you ask for another mail.');
  }
  mailLink(
    call,
    sent.text('email'),
    'Confirm your address',
    toAddress(call, 'callbackURL', sent.text('callbackURL')),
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
  state.outbox.send({ email, subject, url: toAddress(call, 'token', `/auth/verify?token=${token}`) });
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
  const sent = readFields(call);
  const code = sent.optionalText('code')?.toUpperCase() ?? createCode();
  if (!/^[A-Z0-9]{8}$/.test(code)) throw badRequest('A code has eight letters or digits.');
  const isTaken = state.accounts.list().some(({ invitations }) => invitations.codes.some((one) => one.code === code));
  if (isTaken) throw conflict('This code is already in use.');
  const maxUses = sent.optionalNumber('maxUses') ?? null;
  if (maxUses !== null && !(Number.isInteger(maxUses) && maxUses > 0)) throw badRequest('"maxUses" is not valid.');
  return describeInvitation(account.invitations.add({ code, isReusable: true, maxUses }));
}

const describeInvitation = ({ createdAt, ...invitation }: Invitation) => ({
  ...invitation,
  createdAt: toTime(createdAt),
});
