// Starts the application on the development server: pages reload by themselves. One process, so both end together.
import { ensureBuild } from './setup/build.mjs';
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';
import { ensureBrowser } from './setup/system.mjs';

ensurePackages();
ensureBrowser();
ensureBuild(); // the bridge script runs as built
const { createServer } = await import('vite');
const server = await createServer({ configFile: `${root}/vite.config.ts` });
await server.listen();
process.env.GLIMBRA_DESKTOP_DEV = '1';
process.env.GLIMBRA_DESKTOP_RENDERER_URL ??= `http://127.0.0.1:${server.config.server.port}/desktop`;
await server.ssrLoadModule(`${root}/desktop/main/main.ts`);
