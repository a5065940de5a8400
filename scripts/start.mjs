// Starts the application; installs and builds first what is missing. The host runs in this same process.
import { ensureBuild } from './setup/build.mjs';
import { ensurePackages } from './setup/packages.mjs';
import { ensureBrowser } from './setup/system.mjs';

ensurePackages();
ensureBrowser();
ensureBuild();
await import('../dist/host/main.js');
