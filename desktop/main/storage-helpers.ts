// Helpers shared by the store and the services around it: time, ids, cookies and the kind of secret storage.
import { randomBytes } from 'node:crypto';
import type { CredentialStorage, DesktopPlatform } from '@/desktop/shared/status';
import type { SecretStorage } from '@/desktop/shell/types';

/** Milliseconds since 1970, like every time in the store. */
export const now = (): number => Date.now();

export const generateId = (prefix: string): string => `${prefix}_${randomBytes(12).toString('base64url')}`;

/** A cookie of the remote service, as stored in the cookie jar. */
export interface StoredCookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  readonly path: string;
  /** Null for a cookie without an expiry time, which is kept until it is replaced. */
  readonly expiresAt: number | null;
}

/** Splits only at commas before a `name=` because the date in `Expires` also contains a comma. */
export const splitSetCookieHeader = (header: string): string[] =>
  header
    .split(/,(?=\s*[^=;,\s]+=)/)
    .map((cookie) => cookie.trim())
    .filter(Boolean);

export const isCookieExpired = (cookie: Pick<StoredCookie, 'expiresAt'>): boolean =>
  cookie.expiresAt !== null && cookie.expiresAt <= now();

/** Determines how secrets are stored. */
export interface SecretsHost {
  /** False only in a development run. */
  readonly isPackaged: boolean;
  readonly platform: DesktopPlatform;
  readonly secrets: SecretStorage;
}

export function getSensitiveStorageKind({ isPackaged, platform, secrets }: SecretsHost): CredentialStorage {
  if (!isPackaged) return 'development';
  if (!secrets.isAvailable()) return 'plaintext-fallback';
  return platform === 'darwin' ? 'keychain' : 'safeStorage';
}

const STORAGE_NAMES: Readonly<Record<CredentialStorage, string>> = {
  keychain: 'macOS Keychain',
  safeStorage: 'system secure storage',
  development: 'local development storage',
  'plaintext-fallback': 'local plaintext fallback storage',
};

export const getSensitiveStorageDisplayName = (kind: CredentialStorage): string => STORAGE_NAMES[kind];
