// Settings that hold secrets, encrypted by the system's secure storage. Without one, they are kept only in memory.
// Development runs store them unencrypted.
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

/** Returns the text to store, or null when it could only be stored unencrypted. */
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

/** Returns null when this kind of run can't read the text, or its key is lost. Throws while the storage is locked. */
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
      // A plain text from before secrets were encoded.
      return stored;
  }
}

/** Returns true for a readable text that this run would store in another form. */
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

/** Returns true for a text that this run should be able to decrypt. */
const isDecryptable = (stored: string | null, host: SecretsHost): boolean =>
  stored?.startsWith('safe:') === true && getSensitiveStorageKind(host) !== 'development';

export class SensitiveSettings {
  readonly #settings: Settings;
  readonly #host: SecretsHost;
  readonly #sensitiveSettingCache = new Map<string, string>();
  /** Delays the next attempt after a failure because a locked keyring may prompt the user at each read. */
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

  /** For transactions: when the step fails, the cache is restored to match the stored values. */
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
      if (value === null && isDecryptable(stored, this.#host)) this.#forgetLost(key);
      return value;
    } catch (error) {
      this.#sensitiveSettingRetryAfter.set(key, now() + RETRY_DELAY_MS);
      const storage = getSensitiveStorageDisplayName(getSensitiveStorageKind(this.#host));
      console.warn(`[DesktopStore] Could not read ${labelOf(key)} from ${storage}.`, error);
      return null;
    }
  }

  /** Deletes a secret whose key is lost: it would look like a locked one, and keep a new one from being created. */
  #forgetLost(key: string): void {
    this.#settings.delete(key);
    console.warn(`[DesktopStore] Deleted ${labelOf(key)} because its encryption key is lost.`);
  }

  /** A failure is harmless: the old form stays readable, and the next start tries again. */
  #migrate(key: string, value: string): void {
    try {
      this.#store(key, value);
    } catch (error) {
      console.warn(`[DesktopStore] Failed to re-encrypt ${labelOf(key)}.`, error);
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
    // Otherwise the next start would read an older value.
    this.#settings.delete(key);
    console.warn(`[DesktopStore] No secure storage available: ${labelOf(key)} is only kept until Glimbra quits.`);
  }
}
