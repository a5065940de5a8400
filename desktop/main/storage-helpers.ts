// Small things that the store and the services around it share: the clock, ids, cookies, the kind of secret storage.
import { randomBytes } from 'node:crypto';
import type { CredentialStorage, DesktopPlatform } from '@/desktop/shared/status';
import type { SecretStorage } from '@/desktop/shell/types';

/** Milliseconds since 1970, as every time in the store. */
export const now = (): number => Date.now();

export const generateId = (prefix: string): string => `${prefix}_${randomBytes(12).toString('base64url')}`;

/** A cookie of the remote service, as the jar keeps it. */
export interface StoredCookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  readonly path: string;
  /** Null: it lasts until it is replaced. */
  readonly expiresAt: number | null;
}

/** Cuts where the next cookie begins; the comma inside an `Expires` date is followed by no name. */
export const splitSetCookieHeader = (header: string): string[] =>
  header
    .split(/,(?=\s*[^=;,\s]+=)/)
    .map((cookie) => cookie.trim())
    .filter(Boolean);

export const isCookieExpired = (cookie: Pick<StoredCookie, 'expiresAt'>): boolean =>
  cookie.expiresAt !== null && cookie.expiresAt <= now();

/** What decides how secrets are kept. */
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
