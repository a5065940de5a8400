// Settings that hold secrets, encrypted by the system's secure storage.
import { getSensitiveStorageDisplayName, getSensitiveStorageKind, now, type SecretsHost } from '../storage-helpers';
import type { Settings } from './settings';

const RETRY_DELAY_MS = 60_000;

const LABELS = new Map([
  ['desktop_device_credential', 'Desktop account sign-in credential'],
  ['remote_session_cookies', 'Desktop account session'],
]);
const labelOf = (key: string) => LABELS.get(key) ?? 'Desktop secure setting';

const encodeText = (text: string) => Buffer.from(text, 'utf8').toString('base64');
const decodeText = (encoded: string) => Buffer.from(encoded, 'base64').toString('utf8');

/** The text to store, or null where it could only be stored in the clear. */
export function serializeSensitive(text: string, host: SecretsHost): string | null {
  switch (getSensitiveStorageKind(host)) {
    case 'development':
      return `dev-plain:${encodeText(text)}`;
    case 'plaintext-fallback':
      return null;
    case 'keychain':
    case 'safeStorage':
      return `safe:${Buffer.from(host.secrets.encrypt(text)).toString('base64')}`;
  }
}

/** Null for a text of the other kind of run, and for one whose key is gone. Throws while the secure storage refuses. */
export function deserializeSensitive(stored: string | null, host: SecretsHost): string | null {
  if (!stored) return null;
  const [, prefix, encoded = ''] = /^(dev-plain:|safe:|plain:)(.*)$/s.exec(stored) ?? [];
  const isDevelopment = getSensitiveStorageKind(host) === 'development';
  switch (prefix) {
    case 'dev-plain:':
      return isDevelopment ? decodeText(encoded) : null;
    case 'safe:':
      return isDevelopment ? null : host.secrets.decrypt(Buffer.from(encoded, 'base64'));
    case 'plain:':
      return decodeText(encoded);
    default:
      // Written before secrets were encoded.
      return stored;
  }
}

/** True for a readable text that this run would store in a better form. */
export function shouldMigrateSensitiveValue(stored: string | null, host: SecretsHost): boolean {
  if (!stored) return false;
  switch (getSensitiveStorageKind(host)) {
    case 'development':
      return !stored.startsWith('dev-plain:') && !stored.startsWith('safe:');
    case 'plaintext-fallback':
      return false;
    case 'keychain':
    case 'safeStorage':
      return !stored.startsWith('safe:');
  }
}

/** True for a text that this run should be able to read. */
const isOfThisRun = (stored: string | null, host: SecretsHost): boolean =>
  stored?.startsWith('safe:') === true && getSensitiveStorageKind(host) !== 'development';

export class SensitiveSettings {
  readonly #settings: Settings;
  readonly #host: SecretsHost;
  readonly #sensitiveSettingCache = new Map<string, string>();
  /** A locked keyring may ask the user at each read: after a refusal it is left alone for a while. */
  readonly #sensitiveSettingRetryAfter = new Map<string, number>();

  constructor(settings: Settings, host: SecretsHost) {
    this.#settings = settings;
    this.#host = host;
  }

  get(key: string): string | null {
    const cached = this.#sensitiveSettingCache.get(key);
    if (cached !== undefined) return cached;
    if ((this.#sensitiveSettingRetryAfter.get(key) ?? 0) > now()) return null;
    const stored = this.#settings.get(key);
    const value = this.#read(key, stored);
    if (value === null) return null;
    this.#remember(key, value);
    if (shouldMigrateSensitiveValue(stored, this.#host)) this.#migrate(key, value);
    return value;
  }

  set(key: string, value: string): void {
    this.#remember(key, value);
    this.#store(key, value);
  }

  delete(key: string): void {
    this.#sensitiveSettingCache.delete(key);
    this.#sensitiveSettingRetryAfter.delete(key);
    this.#settings.delete(key);
  }

  /** For steps that write all or nothing: after a failure, what is remembered is again what is stored. */
  undoOnFailure<T>(step: () => T): T {
    const remembered = [...this.#sensitiveSettingCache];
    try {
      return step();
    } catch (error) {
      this.#sensitiveSettingCache.clear();
      for (const [key, value] of remembered) this.#sensitiveSettingCache.set(key, value);
      throw error;
    }
  }

  #read(key: string, stored: string | null): string | null {
    try {
      const value = deserializeSensitive(stored, this.#host);
      if (value === null && isOfThisRun(stored, this.#host)) this.#forgetLost(key);
      return value;
    } catch (error) {
      this.#sensitiveSettingRetryAfter.set(key, now() + RETRY_DELAY_MS);
      const storage = getSensitiveStorageDisplayName(getSensitiveStorageKind(this.#host));
      console.warn(`[DesktopStore] Could not read ${labelOf(key)} from ${storage}.`, error);
      return null;
    }
  }

  /** A secret that nobody can read again would look like one that is only locked, and keep a new one away. */
  #forgetLost(key: string): void {
    console.warn(`[DesktopStore] The key of ${labelOf(key)} is gone, so it is forgotten.`);
    this.#settings.delete(key);
  }

  /** The value is known and its older form stays readable, so a failure only puts this off to the next start. */
  #migrate(key: string, value: string): void {
    try {
      this.#store(key, value);
    } catch (error) {
      console.warn(`[DesktopStore] Could not encrypt ${labelOf(key)} anew.`, error);
    }
  }

  #remember(key: string, value: string): void {
    this.#sensitiveSettingCache.set(key, value);
    this.#sensitiveSettingRetryAfter.delete(key);
  }

  #store(key: string, value: string): void {
    const stored = serializeSensitive(value, this.#host);
    if (stored !== null) {
      this.#settings.set(key, stored);
      return;
    }
    // An older value would come back with the next start.
    this.#settings.delete(key);
    console.warn(`[DesktopStore] No secure storage: ${labelOf(key)} is kept until the host ends.`);
  }
}
