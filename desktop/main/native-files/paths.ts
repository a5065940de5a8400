import { access } from 'node:fs/promises';
import { isAbsolute, relative, resolve } from 'node:path';

/**
 * Returns the path relative to the folder, with the system's separators: empty for the folder itself, null for paths
 * outside it. Names that merely begin with two dots also count as outside.
 */
export function pathInside(folder: string, path: string): string | null {
  const inside = relative(resolve(folder), resolve(folder, path));
  return inside.startsWith('..') || isAbsolute(inside) ? null : inside;
}

export const fileExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
