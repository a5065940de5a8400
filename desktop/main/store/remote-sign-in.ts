import type { DesktopUser } from '@/desktop/shared/status';
import type { DesktopDeviceCredential } from './device-identity';

/** The service's response to a sign-in, and to each renewal of the session. */
export interface RemoteSignIn {
  readonly user: DesktopUser;
  readonly credential: DesktopDeviceCredential;
  readonly setCookieHeaders: readonly string[];
}
