// The application's sign-in: it opens an intent, a page in the browser completes the intent, and the application then
// registers itself as a device with its own credential.

import { type Call, json, OK, readFields, readJsonOnly, type SignedInCall } from '../server/call';
import { ENDED_SESSION_COOKIE, requireSession, toSessionCookie } from '../server/http-server';
import { conflict, notFound, Refusal } from '../server/refusal';
import { open, type Route, signedIn } from '../server/routes';
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';
import type { LoginIntent } from '../state/login-intents';
import type { Device } from '../state/sessions';

const PLATFORMS = ['macos', 'windows', 'linux', 'unknown'] as const;
const CANCEL_REASONS = [
  'continue-as-guest',
  'desktop-sign-out',
  'desktop-auth-revoked',
  'desktop-sign-in-failed',
] as const;

export const desktopSignInRoutes: readonly Route[] = [
  open('POST', '/api/auth/desktop/login-intent', openIntent),
  open('POST', '/api/auth/desktop/complete-login-intent', completeIntent),
  open('POST', '/api/auth/desktop/login-intent-status', getIntentStatus),
  open('POST', '/api/auth/desktop/register-device-from-intent', registerDevice),
  open('POST', '/api/auth/desktop/cancel-login-intent', cancelIntent),
  open('POST', '/api/auth/desktop/refresh-session', refreshSession),
  open('POST', '/api/auth/sign-out', signOut),
  open('POST', '/api/auth/desktop/revoke-device', revokeDevice),
  signedIn('GET', '/api/auth/desktop/devices', listDevices),
];

function openIntent(call: Call) {
  const fields = readFields(call);
  fields.text('deviceName');
  fields.oneOf('platform', PLATFORMS);
  const { id, nonce, browserToken, expiresAt } = call.state.loginIntents.open();
  return { intentId: id, nonce, browserToken, expiresAt: toIsoTime(expiresAt) };
}

const unknownIntent = () => notFound('This sign-in request is unknown or has expired.');

function completeIntent(call: Call) {
  const fields = readJsonOnly(call);
  const intent = call.state.loginIntents.find(fields.text('intentId'));
  const account = call.state.accounts.findByEmail(fields.text('email'));
  if (!intent || intent.browserToken !== fields.text('browserToken') || intent.status === 'canceled') {
    throw unknownIntent();
  }
  if (!account) throw notFound('There is no such account.');
  call.state.loginIntents.complete(intent, account);
  return OK;
}

function findOwnIntent(call: Call): LoginIntent {
  const fields = readFields(call);
  const intent = call.state.loginIntents.find(fields.text('intentId'));
  if (!intent || intent.nonce !== fields.text('nonce')) throw unknownIntent();
  return intent;
}

function getIntentStatus(call: Call) {
  const { status } = findOwnIntent(call);
  return { status: status === 'registered' ? 'completed' : status };
}

function registerDevice(call: Call) {
  const intent = findOwnIntent(call);
  const fields = readFields(call);
  const details = { name: fields.text('deviceName'), platform: fields.oneOf('platform', PLATFORMS) };
  fields.text('deviceFingerprint');
  if (intent.status !== 'completed' || !intent.account) throw conflict('This sign-in request is not ready.');
  intent.status = 'registered';
  return startDeviceSession(call, intent.account, call.state.sessions.addDevice(intent.account, details));
}

function startDeviceSession({ state, headers }: Call, account: Account, device: Device) {
  const session = state.sessions.start(account, headers['user-agent'] ?? null, device);
  state.recordSignIn(account);
  const { id, credential, expiresAt } = device;
  return json(
    {
      deviceCredential: { deviceId: id, credential, expiresAt: toIsoTime(expiresAt) },
      user: { id: account.id, email: account.email, name: account.name },
    },
    toSessionCookie(session),
  );
}

function cancelIntent(call: Call) {
  const fields = readFields(call);
  fields.oneOf('reason', CANCEL_REASONS);
  const intent = call.state.loginIntents.find(fields.optionalText('intentId') ?? '');
  if (intent && intent.browserToken === fields.optionalText('browserToken')) call.state.loginIntents.cancel(intent);
  return OK;
}

function refreshSession(call: Call) {
  const fields = readFields(call);
  const { sessions, accounts } = call.state;
  const device = sessions.renewDevice(fields.optionalText('deviceId') ?? '', fields.optionalText('credential') ?? '');
  if (!device) throw new Refusal(401, 'Desktop device credential is invalid or expired');
  const account = accounts.get(device.accountId);
  if (!account) throw new Refusal(401, 'Desktop device user no longer exists');
  return startDeviceSession(call, account, device);
}

function signOut({ state, session }: Call) {
  if (session) state.sessions.end(session);
  return json(OK, ENDED_SESSION_COOKIE);
}

function revokeDevice(call: Call) {
  const { state, session } = call;
  const deviceId = readFields(call).optionalText('deviceId') ?? '';
  // A device may repeat the request to revoke itself because the first response may have been lost.
  if (session?.deviceId === deviceId && state.sessions.isRevoked(session)) return OK;
  const { account } = requireSession(state, session);
  const device = state.sessions.device(deviceId);
  if (device?.accountId !== account.id) throw notFound('There is no such device.');
  state.sessions.revokeDevice(device);
  return OK;
}

function listDevices({ state, account }: SignedInCall) {
  const devices = state.sessions.devicesOf(account).map(({ id, name, platform, status, lastUsedAt }) => ({
    deviceId: id,
    deviceName: name,
    platform,
    status,
    lastUsedAt: toIsoTime(lastUsedAt),
  }));
  return { devices };
}
