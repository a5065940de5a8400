import { constants, type Dirent } from 'node:fs';
import { access, lstat, readdir, stat } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { isRecord } from '@/lib/utils/records';
import { type FileLimit, readWholeFile } from '../image-import/image-validator';
import { TaskLimiter } from '../task-limiter';

/** Icons, and the files that refer to them, are never longer. */
const FILE_LIMIT: FileLimit = { maxBytes: 2 ** 24, refusal: 'too-long' };
/** Files name their icons near the beginning. Searching many megabytes would block the application. */
const MAX_TEXT_BYTES = 2 ** 20;
/** A project can have thousands of files, and reading them all at once would exhaust the memory. */
const MAX_CONCURRENT_READS = 8;

/** Reads one of the user's folders. Anything that can't be read counts as absent. */
export class ProjectFolder {
  readonly path: string;
  // Cached because several searches walk the same tree.
  readonly #listings = new Map<string, Promise<readonly Dirent[]>>();
  readonly #reads = new TaskLimiter(MAX_CONCURRENT_READS);

  constructor(path: string) {
    this.path = path;
  }

  /** Any kind of entry. */
  exists(relativePath: string): Promise<boolean> {
    return access(join(this.path, relativePath), constants.F_OK).then(
      () => true,
      () => false,
    );
  }

  hasDirectory(relativePath: string): Promise<boolean> {
    return stat(join(this.path, relativePath)).then(
      (entry) => entry.isDirectory(),
      () => false,
    );
  }

  /** False for links to folders, which may lead anywhere on the disk. */
  hasOwnDirectory(relativePath: string): Promise<boolean> {
    return lstat(join(this.path, relativePath)).then(
      (entry) => entry.isDirectory(),
      () => false,
    );
  }

  read(relativePath: string): Promise<Buffer | null> {
    return this.#reads.run(() => readWholeFile(join(this.path, relativePath), FILE_LIMIT)).catch(() => null);
  }

  async readText(relativePath: string, maxBytes = MAX_TEXT_BYTES): Promise<string | null> {
    return (await this.read(relativePath))?.toString('utf8', 0, maxBytes) ?? null;
  }

  async readJsonRecord(relativePath: string): Promise<Readonly<Record<string, unknown>> | null> {
    try {
      const text = (await this.readText(relativePath)) ?? '';
      const value: unknown = JSON.parse(text.replace(/^\uFEFF/, ''));
      return isRecord(value) ? value : null;
    } catch {
      return null;
    }
  }

  list(relativePath = ''): Promise<readonly Dirent[]> {
    let listing = this.#listings.get(relativePath);
    if (!listing) {
      listing = readdir(join(this.path, relativePath), { withFileTypes: true }).catch(() => []);
      this.#listings.set(relativePath, listing);
    }
    return listing;
  }
}

/** No system allows longer paths, and Node takes minutes to normalise one of a megabyte. */
const MAX_PATH_LENGTH = 4096;

/** Resolves a path that was read from a file of the project. */
export const joinNamedPath = (folder: string, path: string): string =>
  posix.join(folder, path.slice(0, MAX_PATH_LENGTH));

export async function anyTrue(conditions: readonly (boolean | Promise<boolean>)[]): Promise<boolean> {
  return (await Promise.all(conditions)).includes(true);
}
