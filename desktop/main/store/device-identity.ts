// Identifies this installation to the remote service: a credential issued by the service, and a permanent fingerprint.
import { createHash, randomBytes } from 'node:crypto';
import { isRecord } from '@/lib/utils/records';
import { getStableMachineId } from './machine-id';
import type { SensitiveSettings } from './sensitive-settings';
import type { Settings } from './settings';
import { parseStored } from './stored-json';

const CREDENTIAL_KEY = 'desktop_device_credential';
const FINGERPRINT_KEY = 'desktop_installation_fingerprint';
/** Must never change: every installation would become a new device. */
const FINGERPRINT_PREFIX = 'glimbra-desktop:';

export interface DesktopDeviceCredential {
  readonly deviceId: string;
  readonly credential: string;
  /** A date string, or a Unix time in seconds or milliseconds. */
  readonly expiresAt: string | number | null;
}

export class DeviceIdentity {
  readonly #settings: Settings;
  readonly #sensitive: SensitiveSettings;

  constructor(settings: Settings, sensitive: SensitiveSettings) {
    this.#settings = settings;
    this.#sensitive = sensitive;
  }

  credential(): DesktopDeviceCredential | null {
    const stored = parseStored<unknown>(this.#sensitive.get(CREDENTIAL_KEY));
    if (!isRecord(stored)) return null;
    const { deviceId, credential, expiresAt } = stored;
    if (typeof deviceId !== 'string' || typeof credential !== 'string') return null;
    const isTime = typeof expiresAt === 'string' || typeof expiresAt === 'number';
    return { deviceId, credential, expiresAt: isTime ? expiresAt : null };
  }

  setCredential(credential: DesktopDeviceCredential): void {
    this.#sensitive.set(CREDENTIAL_KEY, JSON.stringify(credential));
  }

  clearCredential(): void {
    this.#sensitive.delete(CREDENTIAL_KEY);
  }

  /** Returns true even while the credential can't be decrypted. */
  hasCredentialSetting(): boolean {
    return this.#settings.get(CREDENTIAL_KEY) !== null;
  }

  credentialExpiresAt(): number | null {
    const expiresAt = this.credential()?.expiresAt ?? null;
    const time = typeof expiresAt === 'string' ? Date.parse(expiresAt) : (expiresAt ?? Number.NaN);
    if (!Number.isFinite(time)) return null;
    const isInSeconds = typeof expiresAt === 'number' && time < 10 ** 10;
    return isInSeconds ? time * 1000 : time;
  }

  /** Creates the fingerprint once and keeps it, even if the machine's id changes. */
  ensureFingerprint(): string {
    const stored = this.#settings.get(FINGERPRINT_KEY);
    if (stored) return stored;
    const machineId = getStableMachineId();
    const digest = machineId
      ? createHash('sha256').update(`${FINGERPRINT_PREFIX}${machineId}`).digest('base64url')
      : randomBytes(32).toString('base64url');
    const fingerprint = `idf_${digest}`;
    this.#settings.set(FINGERPRINT_KEY, fingerprint);
    return fingerprint;
  }
}
