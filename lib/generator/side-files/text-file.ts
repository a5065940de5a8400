import type { SideFile } from './types';

/** A file of the given lines, each ended by a line feed. */
export function createTextFile(name: string, lines: readonly string[], type = 'text/plain'): SideFile {
  return { name, content: new Blob([`${lines.join('\n')}\n`], { type }) };
}
