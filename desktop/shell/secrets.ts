import type { SecretStorage } from './types';

export interface SecretStorageOptions {
  /** Where the key is kept when the desktop has no keyring. */
  readonly folder: string;
  readonly appId: string;
}

export function createSecretStorage(_options: SecretStorageOptions): SecretStorage {
  const unavailable = () => {
    throw new Error('Secrets can’t be encrypted on this system.');
  };
  return { isAvailable: () => false, encrypt: unavailable, decrypt: unavailable };
}
