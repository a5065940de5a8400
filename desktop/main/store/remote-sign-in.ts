import type { DesktopUser } from '@/desktop/shared/status';
import type { DesktopDeviceCredential } from './device-identity';

/** What the service gives this device when somebody signs in, and at each renewal. */
export interface RemoteSignIn {
  readonly user: DesktopUser;
  readonly credential: DesktopDeviceCredential;
  readonly setCookieHeaders: readonly string[];
}
