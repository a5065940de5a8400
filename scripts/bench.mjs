// Measures speed: `npm run bench` runs all, `npm run bench -- pack store` only those named.
// Each benchmark is a module of scripts/bench that exports `run()` and prints what it measured.
import { readdirSync } from 'node:fs';
import { ensureBuild } from './setup/build.mjs';
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';
import { ensureBrowser } from './setup/system.mjs';

ensurePackages();
ensureBrowser();
ensureBuild();
const { runnerImport } = await import('vite');
console.info = () => {}; // what the application notes in its log, between the results
const names = readdirSync(`${root}/scripts/bench`)
  .filter((file) => file.endsWith('.bench.ts'))
  .map((file) => file.slice(0, -'.bench.ts'.length));
const wanted = process.argv.slice(2);
for (const name of names.filter((one) => wanted.length === 0 || wanted.includes(one))) {
  console.log(`\n${name}`);
  const { module } = await runnerImport(`${root}/scripts/bench/${name}.bench.ts`, {
    configFile: false,
    resolve: { tsconfigPaths: true },
  });
  await module.run();
}
process.exit(0);
