// A store in a folder of its own, for tests and benchmarks.
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { SecretStorage } from '@/desktop/shell/types';
import { DesktopStore, type DesktopStoreOptions } from './desktop-store';

/** Reversible, unlike what it stands for, but never the text itself. */
export const testSecrets: SecretStorage = {
  isAvailable: () => true,
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
};

export const createTestFolder = (): string => mkdtempSync(join(tmpdir(), 'glimbra-store-'));

export const testOptions = (userDataPath: string): DesktopStoreOptions => ({
  appVersion: '1.2.3',
  appBuildNumber: null,
  isPackaged: true,
  platform: 'linux',
  userDataPath,
  secrets: testSecrets,
});

export async function openTestStore(
  userDataPath = createTestFolder(),
  options: Partial<DesktopStoreOptions> = {},
): Promise<DesktopStore> {
  const store = new DesktopStore({ ...testOptions(userDataPath), ...options });
  await store.init();
  return store;
}
