// Provides a UTF-8 locale for programs that show texts or read file names.
import { runProgram } from './run-program';

/**
 * The variables to add to the environment of such a program. Without UTF-8, a browser never opens its profile below a
 * folder called "Jörg", and dialogs refuse texts with such letters. A locale that isn't installed counts as "C",
 * whatever its name. A UTF-8 locale is left unchanged, because input methods depend on it.
 */
export async function textEnvironment(): Promise<Readonly<Record<string, string>>> {
  if (process.platform !== 'linux') return {};
  const charmap = await runProgram('locale', ['charmap']).catch(() => null);
  return charmap && charmap.output.trim() !== 'UTF-8' ? { LC_ALL: 'C.UTF-8' } : {};
}
