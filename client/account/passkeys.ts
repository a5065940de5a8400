/** Passkeys: the service sends a challenge, the user confirms it in the browser, and the service checks the result. */
import { type AuthRequestOptions, type AuthResult, requestAuth } from './auth-request';
import { changeSharedSession } from './change-shared-session';

/** Rejects with the browser's `NotAllowedError` when the user cancels. */
export function signInWithPasskey(options?: AuthRequestOptions): Promise<AuthResult> {
  return completeChallenge('sign-in', options, (challenge) =>
    // The cast is safe because the browser validates the challenge.
    navigator.credentials.get({
      publicKey: PublicKeyCredential.parseRequestOptionsFromJSON(challenge as PublicKeyCredentialRequestOptionsJSON),
      signal: options?.signal,
    }),
  );
}

/** Registers a passkey of this device for the signed-in user. Rejects as `signInWithPasskey` does. */
export function addPasskey(options?: AuthRequestOptions): Promise<AuthResult> {
  return completeChallenge('add', options, (challenge) =>
    navigator.credentials.create({
      publicKey: PublicKeyCredential.parseCreationOptionsFromJSON(challenge as PublicKeyCredentialCreationOptionsJSON),
    }),
  );
}

async function completeChallenge(
  action: 'add' | 'sign-in',
  options: AuthRequestOptions | undefined,
  confirm: (challenge: unknown) => Promise<Credential | null>,
): Promise<AuthResult> {
  const challenge = await requestAuth('passkeyOptions', { action }, options);
  if (challenge.error) return challenge;
  const credential = await confirm(challenge.data);
  if (!(credential instanceof PublicKeyCredential)) throw new Error('The browser returned no passkey');
  const verify = () => requestAuth('verifyPasskey', { action, response: credential.toJSON() }, options);
  return action === 'sign-in' ? changeSharedSession(verify) : verify();
}
