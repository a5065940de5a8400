// Runs all tests, after installing and building what they need. Arguments are passed to Vitest.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { ensureBuild } from './setup/build.mjs';
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';
import { ensureBrowser, ensureTestPrograms } from './setup/system.mjs';

ensurePackages();
ensureBrowser();
ensureTestPrograms();
ensureBuild();
const vitest = join(root, 'node_modules/vitest/vitest.mjs');
const { status } = spawnSync(process.execPath, [vitest, 'run', ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
});
process.exit(status ?? 1);
