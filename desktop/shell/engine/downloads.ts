// Saves the files that pages download. Each is kept in a private folder until the user has chosen a place for it.
import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { DevToolsSession } from './devtools';

export interface DownloadOptions {
  readonly folder: string;
  /** Resolves to null when the user cancels. */
  readonly choosePath: (suggestedName: string) => Promise<string | null>;
  readonly onFailed: (name: string, error: unknown) => void;
}

/** Pages usually download files that they have made themselves, which only fails when the disk is full. */
const INTERRUPTED = 'The download was interrupted. Check that there is enough free disk space, then try again.';

async function move(from: string, to: string): Promise<void> {
  // The target may be on another disk, so this copies. The temporary name keeps a full disk from leaving half a file.
  const temporaryPath = `${to}.${randomUUID().slice(0, 8)}.part`;
  try {
    await copyFile(from, temporaryPath);
    await rename(temporaryPath, to);
  } catch (error) {
    await rm(temporaryPath, { force: true });
    throw new Error('Check that you have write permission and enough free space, or choose another folder.', {
      cause: error,
    });
  }
}

export async function saveDownloads(browser: DevToolsSession, options: DownloadOptions): Promise<void> {
  const { folder, choosePath, onFailed } = options;
  const names = new Map<string, string>();

  const save = async (id: string, name: string) => {
    const file = join(folder, id);
    try {
      const path = await choosePath(name);
      if (path !== null) await move(file, path);
    } catch (error) {
      onFailed(name, error);
    } finally {
      await rm(file, { force: true });
    }
  };

  browser.on('Browser.downloadWillBegin', ({ guid, suggestedFilename }) => {
    names.set(guid, suggestedFilename);
  });
  browser.on('Browser.downloadProgress', ({ guid, state }) => {
    const name = names.get(guid);
    if (name === undefined || state === 'inProgress') return;
    names.delete(guid);
    if (state === 'completed') save(guid, name);
    else onFailed(name, new Error(INTERRUPTED));
  });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  });
}
