// Installs the npm packages, the browser and the programs that tests need. `--clean` removes installed packages first.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';
import { ensureBrowser, ensureTestPrograms } from './setup/system.mjs';

if (process.argv.includes('--clean')) rmSync(join(root, 'node_modules'), { recursive: true, force: true });
ensurePackages();
ensureBrowser();
ensureTestPrograms();
