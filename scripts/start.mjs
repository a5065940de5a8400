// Starts the application, after installing and building whatever is missing. The host runs in this process.
import { ensureBuild } from './setup/build.mjs';
import { ensurePackages } from './setup/packages.mjs';
import { ensureBrowser } from './setup/system.mjs';

ensurePackages();
ensureBrowser();
ensureBuild();
await import('../dist/host/main.js');
