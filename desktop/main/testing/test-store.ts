// A store in a temporary folder, for tests and benchmarks.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { SecretStorage } from '@/desktop/shell/types';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { DesktopStore, type DesktopStoreOptions } from '../store/desktop-store';

/** A simple encryption, so that stored secrets differ from their plain text. */
export const testSecrets: SecretStorage = {
  isAvailable: () => true,
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
};

const folders: string[] = [];
const opened: DesktopStore[] = [];

export function createTestFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-store-'));
  folders.push(folder);
  return folder;
}

/** Given the folder of an earlier store, opens that store again, like a restart. */
export async function openTestStore(
  userDataPath = createTestFolder(),
  options: Partial<DesktopStoreOptions> = {},
): Promise<DesktopStore> {
  const store = new DesktopStore({
    appVersion: '1.2.3',
    appBuildNumber: null,
    isPackaged: true,
    platform: 'linux',
    userDataPath,
    secrets: testSecrets,
    ...options,
  });
  opened.push(store);
  await store.init();
  return store;
}

/** Closes every store that was opened and removes the folders. */
export function removeTestStores(): void {
  for (const store of opened.splice(0)) store.close();
  for (const folder of folders.splice(0)) {
    try {
      removeFolder(folder);
    } catch {
      removeFolder(folder); // a host that is quitting may have added a file
    }
  }
}

const removeFolder = (folder: string) => rmSync(folder, { recursive: true, force: true, maxRetries: 3 });

export const createTestSnapshot = (change: Partial<DesktopEditorSnapshot>): DesktopEditorSnapshot => ({
  processingOptions: createDefaultProcessingOptions(),
  selectedPresets: ['ios'],
  selectedSizes: { ios: ['AppIcon-60@2x.png'] },
  customSizes: {},
  currentSourceImageUrl: null,
  currentSourceImageId: null,
  currentAiImageId: null,
  ...change,
});
