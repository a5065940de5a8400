// The user's settings: name, preferences, and choices for the AI tools.
import { VASKEL_GLIMBRA_PRODUCT_ID, VASKEL_PORTAL_ORIGIN } from '@/config/deployment';
import { createUniqueId } from '@/lib/utils/random-token';
import { OK, readFields, type SignedInCall } from '../server/call';
import { badRequest, Refusal } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';

/**
 * Handlers return the response body as a plain object, and refuse a request by throwing.
 */
export const accountRoutes: readonly Route[] = [
  signedIn('PATCH', '/api/user/profile', renameUser),
  signedIn('GET', '/api/user/preferences', ({ account }) => ({
    preferences: Object.fromEntries(account.preferences),
  })),
  signedIn('POST', '/api/user/preferences', savePreferences),
  signedIn('POST', '/api/user/check-email', (call) => {
    const isTaken = call.state.accounts.findByEmail(readFields(call).text('email')) !== undefined;
    return isTaken ? { available: false, message: 'This email is already in use' } : { available: true };
  }),
  signedIn('POST', '/api/user/verify-password', (call) => ({
    valid: readFields(call).optionalText('password') === call.account.password,
  })),
  signedIn('DELETE', '/api/user/delete', ({ state, account }) => {
    // Sign-ins in progress and sessions go together with the account, since they would otherwise
    // refer to a user who no longer exists. This includes the session that sent the request.
    state.accounts.remove(account);
    state.loginIntents.forget(account);
    state.sessions.endAll(account);
    return OK;
  }),
  signedIn('POST', '/api/support/session', ({ account }) => {
    if (!account.emailVerified) {
      throw new Refusal(403, 'Please confirm your email address first.', { error: 'email_unverified' });
    }
    const token = createUniqueId();
    // The token is in the fragment, which browsers don't send to the server when they load the
    // page.
    return { url: `${VASKEL_PORTAL_ORIGIN}/?productId=${VASKEL_GLIMBRA_PRODUCT_ID}#token=${token}` };
  }),
  signedIn('POST', '/api/site-notices/seen', () => OK),
  signedIn('GET', '/api/ai/settings', ({ account }) => account.aiSettings),
  signedIn('PUT', '/api/ai/settings', saveAiSettings),
];

function renameUser(call: SignedInCall) {
  // Trimmed before the check, so a name of spaces is refused like a missing one, and " Ann " is
  // stored as "Ann".
  const name = (readFields(call).optionalText('name') ?? '').trim();
  if (!name) throw badRequest('Please enter a name.');
  call.account.name = name;
  call.account.updatedAt = Date.now();
  return { user: { id: call.account.id, name } };
}

function savePreferences(call: SignedInCall) {
  const fields = readFields(call);
  // Accepts either a record of several preferences or a single name with its value, and brings
  // both into the same list of pairs.
  const changes = fields.has('preferences')
    ? Object.entries(fields.record('preferences'))
    : [[fields.text('preferenceName'), fields.raw('preferenceValue')] as const];
  // Checks all values before the first is stored, so a refused request changes nothing: with a =
  // "1" and b = 2, the error for b leaves a as it was.
  const texts = changes.map(([name, value]) => {
    if (typeof value !== 'string') throw badRequest(`The preference "${name}" must be a string.`);
    return [name, value] as const;
  });
  for (const [name, value] of texts) call.account.preferences.set(name, value);
  return OK;
}

function saveAiSettings(call: SignedInCall) {
  const fields = readFields(call);
  const { aiSettings } = call.account;
  // Tells a field that is absent, which keeps its setting, from one that was sent. A sent model or
  // batch size that yields no value is stored as null, which clears the choice.
  const isSent = (name: string) => fields.raw(name) !== undefined;
  // Changes the account's own object, which the GET route returns too. Spreading false adds no
  // key, so settings that weren't sent aren't overwritten.
  Object.assign(aiSettings, {
    ...(isSent('preferredModel') && { preferredModel: fields.optionalText('preferredModel') ?? null }),
    ...(isSent('batchSize') && { batchSize: fields.optionalNumber('batchSize') ?? null }),
    ...(isSent('aiEditHistoryPromptReference') && {
      aiEditHistoryPromptReference: fields.flag('aiEditHistoryPromptReference'),
    }),
  });
  return aiSettings;
}
