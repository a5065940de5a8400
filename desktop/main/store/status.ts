import type { DesktopAuthStatus } from '@/desktop/shared/status';
import { getSensitiveStorageKind, type SecretsHost } from '../storage-helpers';
import type { Account } from './account';
import type { CookieJar } from './cookie-jar';
import type { DeviceIdentity } from './device-identity';

interface SignInParts {
  readonly account: Account;
  readonly cookies: CookieJar;
  readonly device: DeviceIdentity;
}

/**
 * The sign-in as pages see it. A signed-in state without a session or a credential is no sign-in; one whose
 * credential can't be read at the moment still is. A guest's status reads no secret, so no keyring asks for a password.
 */
export function describeSignIn({ account, cookies, device }: SignInParts, host: SecretsHost): DesktopAuthStatus {
  const { mode, user } = account.state();
  const isGuest = mode === 'guest';
  const hasRemoteSession = !isGuest && cookies.header() !== null;
  const credential = isGuest ? null : device.credential();
  const hasDeviceCredential = !isGuest && (credential !== null || device.hasCredentialSetting());
  const isSignedOut = mode === 'signed-in' && !hasRemoteSession && !hasDeviceCredential;
  return {
    mode: isSignedOut ? 'unknown' : mode,
    user: isSignedOut ? null : user,
    remoteApiBaseUrl: account.remoteApiBaseUrl(),
    hasRemoteSession,
    hasDeviceCredential,
    deviceId: credential?.deviceId ?? null,
    credentialStorage: getSensitiveStorageKind(host),
  };
}
