import { access } from 'node:fs/promises';
import { isAbsolute, relative, resolve } from 'node:path';

/**
 * Where a path lies below a folder, with the system's separators; empty for the folder itself. Null: elsewhere. Names
 * that merely begin with two dots count as elsewhere, too.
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
