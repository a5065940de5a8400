// Programs that show texts and read file names need UTF-8 for both, and a locale that is installed.
import { runProgram } from './run-program';

/**
 * Environment for such a program. Without UTF-8, a browser never opens its profile below a folder called "Jörg", and
 * dialogs refuse texts with letters like these. A locale that isn't installed counts as "C", whatever its name says. All
 * others stay as they are: input methods go by them.
 */
export async function textEnvironment(): Promise<Readonly<Record<string, string>>> {
  if (process.platform !== 'linux') return {};
  const charmap = await runProgram('locale', ['charmap']).catch(() => null);
  return charmap && charmap.output.trim() !== 'UTF-8' ? { LC_ALL: 'C.UTF-8' } : {};
}
