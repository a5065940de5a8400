// Measures speed. `npm run bench` runs all benchmarks, `npm run bench -- pack store` only the named ones. Each
// benchmark is a module in scripts/bench that exports `run()` and prints its results.
import { readdirSync } from 'node:fs';
import { ensureBuild } from './setup/build.mjs';
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';
import { ensureBrowser } from './setup/system.mjs';

ensurePackages();
ensureBrowser();
ensureBuild();
const { runnerImport } = await import('vite');
console.info = () => {}; // the application's log would clutter the results
const names = readdirSync(`${root}/scripts/bench`)
  .filter((file) => file.endsWith('.bench.ts'))
  .map((file) => file.slice(0, -'.bench.ts'.length));
const requested = process.argv.slice(2);
for (const name of names.filter((candidate) => requested.length === 0 || requested.includes(candidate))) {
  console.log(`\n${name}`);
  const { module } = await runnerImport(`${root}/scripts/bench/${name}.bench.ts`, {
    configFile: false,
    resolve: { tsconfigPaths: true },
  });
  await module.run();
}
process.exit(0);
