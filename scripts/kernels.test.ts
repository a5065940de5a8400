import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { compileKernels, kernelsFile } from './kernels.mjs';

test('the committed image kernels match their source', async () => {
  const compiled = Buffer.from(await compileKernels());
  expect(compiled.equals(readFileSync(kernelsFile)), 'Run `npm run kernels` and commit the result').toBe(true);
});
