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
 * Describes the sign-in for pages. A user without session and credential counts as signed out, but one whose credential
 * is only locked doesn't. For guests no secret is read, so that no keyring asks for a password.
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
