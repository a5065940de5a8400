// Encrypts secrets with a random key. The key is kept in the system's keyring, or without one, in a file that only its
// owner can read.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { closeSync, fsyncSync, linkSync, openSync, readFileSync, renameSync, rmSync, writeSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { SecretStorage } from './types';

export interface SecretStorageOptions {
  /** Where the key is kept when the desktop has no keyring. */
  readonly folder: string;
  readonly appId: string;
}

/** Both methods throw when there is no keyring, or when the user doesn't unlock it. */
export interface Keyring {
  read(): Uint8Array | null;
  write(key: Uint8Array): void;
}

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** The first byte of an encrypted secret: where its key is kept. */
const KEYRING = 1;
const FILE = 2;

function systemKeyring(appId: string): Keyring {
  // Loaded only here, so that it doesn't delay the first window.
  const { Entry }: typeof import('@napi-rs/keyring') = createRequire(import.meta.url)('@napi-rs/keyring');
  // Without an explicit store, the package would fall back to one that is empty after a restart.
  const entry = () => new Entry(appId, 'secret-storage-key', { linux: { store: 'secret-service' } });
  return {
    read() {
      const key = entry().getSecret();
      return key && Uint8Array.from(key);
    },
    write: (key) => entry().setSecret(key),
  };
}

const hasCode = (error: unknown, code: string) => error instanceof Error && 'code' in error && error.code === code;

function readKeyFile(file: string): Uint8Array | null {
  try {
    const key = readFileSync(file);
    if (key.length === KEY_BYTES) return key;
    renameSync(file, `${file}.damaged`); // secrets encrypted with it are lost, but new ones need a new key
    return null;
  } catch (error) {
    if (hasCode(error, 'ENOENT')) return null;
    throw error;
  }
}

/** Creates the key file atomically: it is never incomplete. */
function createKeyFile(file: string): void {
  const draft = `${file}.new`;
  const descriptor = openSync(draft, 'w', 0o600);
  writeSync(descriptor, randomBytes(KEY_BYTES));
  fsyncSync(descriptor);
  closeSync(descriptor);
  try {
    linkSync(draft, file); // unlike a rename, this never replaces an existing key
  } catch (error) {
    if (!hasCode(error, 'EEXIST')) renameSync(draft, file); // the disk doesn't support links
  }
  rmSync(draft, { force: true });
}

/** Runs the function only once, because a keyring may ask the user for a password. Repeats its result or error. */
function once<Value>(run: () => Value): () => Value {
  let outcome: (() => Value) | undefined;
  return () => {
    if (!outcome) {
      try {
        const value = run();
        outcome = () => value;
      } catch (error) {
        outcome = () => {
          throw error;
        };
      }
    }
    return outcome();
  };
}

export function createSecretStorage(
  { folder, appId }: SecretStorageOptions,
  keyring: Keyring = systemKeyring(appId),
): SecretStorage {
  const file = join(folder, 'secret-storage.key');
  const readKeyring = () => {
    const key = keyring.read();
    if (key && key.length !== KEY_BYTES) throw new Error('The key in the keyring is damaged.');
    return key;
  };
  const keyInKeyring = once(readKeyring);

  const createKeyInKeyring = () => {
    keyring.write(randomBytes(KEY_BYTES));
    const key = readKeyring(); // if two instances write at once, the later key counts
    if (!key) throw new Error('Failed to read back the new key from the keyring.');
    return key;
  };

  const readKey = (source: number): Uint8Array | null =>
    source === KEYRING ? keyInKeyring() : source === FILE ? readKeyFile(file) : null;

  /** A key file stays in use once it exists. Otherwise, the key would change whenever the keyring is unavailable. */
  const current = once((): { readonly source: number; readonly key: Uint8Array } => {
    const keyInFile = readKeyFile(file);
    if (keyInFile) return { source: FILE, key: keyInFile };
    try {
      return { source: KEYRING, key: keyInKeyring() ?? createKeyInKeyring() };
    } catch {
      createKeyFile(file);
      const key = readKeyFile(file);
      if (!key) throw new Error('Failed to read back the new key file.');
      return { source: FILE, key };
    }
  });

  return {
    isAvailable() {
      try {
        current();
        return true;
      } catch {
        return false;
      }
    },

    encrypt(text) {
      const { source, key } = current();
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([Buffer.of(source), nonce, cipher.getAuthTag(), encrypted]);
    },

    decrypt(bytes) {
      const [source = 0] = bytes;
      const nonce = bytes.subarray(1, 1 + NONCE_BYTES);
      const tag = bytes.subarray(1 + NONCE_BYTES, 1 + NONCE_BYTES + TAG_BYTES);
      const key = source === current().source ? current().key : readKey(source);
      if (!key || tag.length < TAG_BYTES) return null;
      const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES });
      decipher.setAuthTag(tag);
      const encrypted = bytes.subarray(1 + NONCE_BYTES + TAG_BYTES);
      try {
        return Buffer.concat([decipher.update(encrypted), decipher.final()]).toString('utf8');
      } catch {
        return null; // damaged, or encrypted with a key that has been replaced
      }
    },
  };
}
