import { mkdtempSync, readdirSync, rmSync, statSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSecretStorage, type Keyring } from './secrets';

const TEXT = 'glb_größe {"cookie": 1}';

let folder = '';
const keyFile = () => join(folder, 'secret-storage.key');

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'glimbra-secrets-'));
});

afterEach(() => rmSync(folder, { recursive: true }));

const refuse = () => {
  throw new Error('locked');
};
const locked: Keyring = { read: refuse, write: refuse };

function openKeyring(): Keyring {
  let kept: Uint8Array | null = null;
  return {
    read: vi.fn(() => kept),
    write: (key) => {
      kept = key;
    },
  };
}

/** Opens the storage as after a restart of the application. */
const start = (keyring?: Keyring) => createSecretStorage({ folder, appId: 'example.glimbra.test' }, keyring);

test('without a keyring, the key is kept in a file that only its owner can read', () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  const secrets = start();
  expect(secrets.isAvailable()).toBe(true);
  const encrypted = secrets.encrypt(TEXT);
  expect(Buffer.from(encrypted).includes('glb_')).toBe(false);
  expect(start().decrypt(encrypted)).toBe(TEXT);
  expect(secrets.encrypt(TEXT)).not.toEqual(encrypted);
  expect(readdirSync(folder)).toEqual(['secret-storage.key']);
  expect(statSync(keyFile()).mode & 0o777).toBe(0o600);
  vi.unstubAllEnvs();
});

test('with a keyring, the key is kept only there, and is read only once', () => {
  const keyring = openKeyring();
  const encrypted = start(keyring).encrypt(TEXT);
  const secrets = start(keyring);
  vi.mocked(keyring.read).mockClear();
  expect(secrets.decrypt(encrypted)).toBe(TEXT);
  expect(secrets.decrypt(secrets.encrypt(''))).toBe('');
  expect(keyring.read).toHaveBeenCalledOnce();
  expect(readdirSync(folder)).toEqual([]);
});

test('no secret is lost while the keyring is locked', () => {
  const keyring = openKeyring();
  const before = start(keyring).encrypt(TEXT);

  const meanwhile = start(locked);
  expect(() => meanwhile.decrypt(before)).toThrow('locked');
  const later = meanwhile.encrypt('later');

  const secrets = start(keyring);
  expect(secrets.decrypt(before)).toBe(TEXT);
  expect(secrets.decrypt(later)).toBe('later');
  expect(start(locked).decrypt(secrets.encrypt('new'))).toBe('new');
});

test('a missing key is distinguished from a locked one', () => {
  const encrypted = start(openKeyring()).encrypt(TEXT);
  expect(start(openKeyring()).decrypt(encrypted)).toBeNull();
  expect(() => start(locked).decrypt(encrypted)).toThrow('locked');
});

test('damaged secrets and damaged keys are detected', () => {
  const secrets = start(locked);
  const encrypted = secrets.encrypt(TEXT);
  for (const index of [0, 5, 20, encrypted.length - 1]) {
    const damaged = Uint8Array.from(encrypted);
    damaged[index] = (damaged[index] ?? 0) ^ 1;
    expect(secrets.decrypt(damaged)).toBeNull();
  }
  expect(secrets.decrypt(new Uint8Array())).toBeNull();

  truncateSync(keyFile(), 7);
  const next = start(locked);
  expect(next.decrypt(encrypted)).toBeNull();
  expect(next.decrypt(next.encrypt(TEXT))).toBe(TEXT);
});

test('secrets are unavailable when no key can be stored', () => {
  expect(createSecretStorage({ folder: join(folder, 'missing'), appId: 'x' }, locked).isAvailable()).toBe(false);
});
