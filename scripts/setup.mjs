// Installs packages, the browser and the test programs. `--clean` starts without any installed package.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';
import { ensureBrowser, ensureTestPrograms } from './setup/system.mjs';

if (process.argv.includes('--clean')) rmSync(join(root, 'node_modules'), { recursive: true, force: true });
ensurePackages();
ensureBrowser();
ensureTestPrograms();
