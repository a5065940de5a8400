import type { Dirent } from 'node:fs';
import type { ProjectFolder } from './folder';
import { isXcodeEntry } from './xcode-project';

const MAX_SCAN_DEPTH = 6;
const IGNORED_FOLDERS = new Set(['build', 'dist', 'DerivedData', 'node_modules']);

/** Third-party code and built products. Most are signed, and a changed icon would break the signature. */
const FOREIGN_FOLDER = /^(Pods|Carthage|SourcePackages)$|\.(framework|xcframework|app|bundle)$/;

export const isForeignFolder = (name: string): boolean => FOREIGN_FOLDER.test(name);

/** Folders of version control, dependencies and build results, where icons are never wanted. */
export const isIgnoredFolder = (name: string): boolean =>
  name.startsWith('.') || IGNORED_FOLDERS.has(name) || isXcodeEntry(name) || isForeignFolder(name);

/** Joins relative paths with "/", on every system. */
export const joinRelative = (...parts: readonly string[]): string =>
  parts.filter(Boolean).join('/').replace(/\/+/g, '/');

const depthOf = (path: string) => path.split('/').length;
export const compareByDepth = (a: string, b: string): number => depthOf(a) - depthOf(b);

/** Lists the relative paths of matching entries below `start`, nearest first. Links are never matched or followed. */
async function findMatches(
  folder: ProjectFolder,
  start: string,
  isMatch: (entry: Dirent) => boolean,
): Promise<readonly string[]> {
  const matches: string[] = [];
  let level = [''];
  for (let depth = 0; level.length > 0 && depth <= MAX_SCAN_DEPTH; depth++) {
    const next: string[] = [];
    const listings = await Promise.all(level.map((parent) => folder.list(joinRelative(start, parent))));
    for (const [index, parent] of level.entries()) {
      for (const entry of listings[index] ?? []) {
        const path = joinRelative(parent, entry.name);
        if (isMatch(entry)) matches.push(path);
        else if (entry.isDirectory() && !isIgnoredFolder(entry.name)) next.push(path);
      }
    }
    level = next;
  }
  return matches;
}

export const findNativeAppleDirectoryMatches = (folder: ProjectFolder, start: string, ending: string) =>
  findMatches(folder, start, (entry) => entry.isDirectory() && entry.name.endsWith(ending));

/** Ignores the case of the ending. */
export const findNativeAppleFileMatches = (folder: ProjectFolder, start: string, ending: string) =>
  findMatches(folder, start, (entry) => entry.isFile() && entry.name.toLowerCase().endsWith(ending));
