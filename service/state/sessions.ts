// The sessions of browsers and devices, and the devices with their credentials.
import { createUniqueId } from '@/lib/utils/random-token';
import type { Account } from './accounts';
import { DAY_MS, nextTimestamp } from './clock';

export const SESSION_SECONDS = 604_800;
const CREDENTIAL_LIFE_MS = 60 * DAY_MS;

export interface Device {
  readonly id: string;
  readonly accountId: string;
  readonly credential: string;
  readonly name: string;
  readonly platform: string;
  status: 'active' | 'revoked';
  expiresAt: number;
  lastUsedAt: number;
}

export interface Session {
  readonly id: string;
  readonly token: string;
  readonly accountId: string;
  /** Null for a session in a browser. */
  readonly deviceId: string | null;
  readonly userAgent: string | null;
  readonly createdAt: number;
  expiresAt: number;
}

export interface DeviceDetails {
  readonly name: string;
  readonly platform: string;
}

export class Sessions {
  private readonly byToken = new Map<string, Session>();
  private readonly devicesById = new Map<string, Device>();
  private readonly endListeners = new Set<(session: Session) => void>();

  start(account: Account, userAgent: string | null, device?: Device): Session {
    const now = nextTimestamp();
    const session: Session = {
      id: createUniqueId(),
      token: createUniqueId() + createUniqueId(),
      accountId: account.id,
      deviceId: device?.id ?? null,
      userAgent,
      createdAt: now,
      expiresAt: now + SESSION_SECONDS * 1000,
    };
    this.byToken.set(session.token, session);
    if (device) device.lastUsedAt = now;
    return session;
  }

  /** Also finds sessions of revoked devices, so that their requests can be refused with the reason. */
  find(token: string | undefined): Session | undefined {
    const session = token === undefined ? undefined : this.byToken.get(token);
    return session && session.expiresAt > Date.now() ? session : undefined;
  }

  recordUse({ deviceId }: Session): void {
    const device = this.devicesById.get(deviceId ?? '');
    if (device) device.lastUsedAt = nextTimestamp();
  }

  isRevoked({ deviceId }: Session): boolean {
    return deviceId !== null && this.devicesById.get(deviceId)?.status === 'revoked';
  }

  end(session: Session): void {
    session.expiresAt = 0;
    this.notifyEnded(session);
  }

  /** Ends all sessions of an account, including those of its devices. */
  endAll({ id }: Account): void {
    for (const session of this.byToken.values()) if (session.accountId === id) this.end(session);
  }

  /** Revokes all devices of an account and ends its browser sessions, except for the requesting device or browser. */
  endOthers(account: Account, current: Session): void {
    for (const device of this.devicesOf(account)) if (device.id !== current.deviceId) this.revokeDevice(device);
    for (const session of this.byToken.values()) {
      const isOtherBrowser = session.deviceId === null && session !== current;
      if (session.accountId === account.id && isOtherBrowser) this.end(session);
    }
  }

  onEnd(listener: (session: Session) => void): void {
    this.endListeners.add(listener);
  }

  private notifyEnded(session: Session): void {
    for (const listener of this.endListeners) listener(session);
  }

  // ---------------------------------------------------------------- devices

  addDevice(account: Account, { name, platform }: DeviceDetails): Device {
    const id = `dev_${createUniqueId()}`;
    return this.storeDevice({ id, accountId: account.id, name, platform, credential: createCredential(account, id) });
  }

  /** The most recently used first. */
  devicesOf({ id }: Account): Device[] {
    return [...this.devicesById.values()]
      .filter(({ accountId }) => accountId === id)
      .sort((a, b) => b.lastUsedAt - a.lastUsedAt);
  }

  device(id: string): Device | undefined {
    return this.devicesById.get(id);
  }

  /**
   * Renews a device's credential and returns the device. When the service has restarted since, the device is restored
   * from the account that its credential names.
   */
  renewDevice(deviceId: string, credential: string): Device | null {
    const device = this.devicesById.get(deviceId);
    if (device) {
      if (device.credential !== credential || device.status === 'revoked' || device.expiresAt < Date.now()) return null;
      device.expiresAt = Date.now() + CREDENTIAL_LIFE_MS;
      return device;
    }
    const accountId = readCredential(credential, deviceId);
    return accountId
      ? this.storeDevice({ id: deviceId, accountId, credential, name: 'Desktop', platform: 'unknown' })
      : null;
  }

  revokeDevice(device: Device): void {
    device.status = 'revoked';
    for (const session of this.byToken.values()) {
      // Keeps the token, so that the device's next request can be refused with the reason.
      if (session.deviceId === device.id) this.notifyEnded(session);
    }
  }

  private storeDevice(device: Pick<Device, 'id' | 'accountId' | 'credential' | 'name' | 'platform'>): Device {
    const now = nextTimestamp();
    const stored: Device = { ...device, status: 'active', expiresAt: now + CREDENTIAL_LIFE_MS, lastUsedAt: now };
    this.devicesById.set(stored.id, stored);
    return stored;
  }
}

const createCredential = (account: Account, deviceId: string): string =>
  [account.id, deviceId, createUniqueId()].join('.');

function readCredential(credential: string, deviceId: string): string | null {
  const [accountId, namedDevice, secret] = credential.split('.');
  return accountId && secret && namedDevice === deviceId ? accountId : null;
}
