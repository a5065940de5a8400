// Compiles the image kernels from AssemblyScript to WebAssembly. Run `npm run kernels` after a change to their source.
// The result is committed, so that builds and tests need no compiler.
import { writeFileSync } from 'node:fs';
import { argv } from 'node:process';
import { pathToFileURL } from 'node:url';
import { root } from './setup/root.mjs';

const folder = `${root}/lib/generator/raster/kernels`;
export const kernelsFile = `${folder}/kernels.wasm`;

export async function compileKernels() {
  const { default: asc } = await import('assemblyscript/asc');
  let bytes;
  const { error, stderr } = await asc.main(
    [
      `${folder}/assembly/index.ts`,
      ...['--outFile', 'kernels.wasm', '-O3', '--runtime', 'stub', '--enable', 'simd', '--use', 'abort='],
      ...['--uncheckedBehavior', 'always'],
      // Silences the warning about exchanging vectors with JavaScript: they pass only between functions of the module.
      ...['--disableWarning', '112'],
    ],
    {
      writeFile: (_name, contents) => {
        bytes = contents;
      },
    },
  );
  if (error) throw new Error(stderr.toString(), { cause: error });
  return bytes;
}

if (import.meta.url === pathToFileURL(argv[1]).href) writeFileSync(kernelsFile, await compileKernels());
