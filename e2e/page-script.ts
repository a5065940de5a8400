import { resolve } from 'node:path';
import { build } from 'vite';

/**
 * Builds the module at `path`, relative to the repository's root, as one script. In a page that has run it, `probe` has
 * the module's exports.
 */
export async function buildPageScript(path: string): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: {
      write: false,
      rolldownOptions: {
        input: resolve(import.meta.dirname, '..', path),
        preserveEntrySignatures: 'strict',
        output: { format: 'iife', name: 'globalThis.probe' },
      },
    },
  });
  const [bundle] = [result].flat();
  if (!bundle || !('output' in bundle)) throw new Error(`${path} was not built.`);
  return bundle.output[0].code;
}
