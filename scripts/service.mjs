// Runs the stand-in for the remote service on port 3000, for `GLIMBRA_DESKTOP_API_TARGET=local npm start`.
// GLIMBRA_SERVICE_FEED and GLIMBRA_SERVICE_MODELS name the folders it serves updates and model files from.
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';

ensurePackages();
const { runnerImport } = await import('vite');
const load = async (path) =>
  (await runnerImport(`${root}/${path}`, { configFile: false, resolve: { tsconfigPaths: true } })).module;
const { startService } = await load('service/index.ts');
const { ensureModelFiles } = await load('scripts/models/model-files.ts');
const { GLIMBRA_SERVICE_FEED: feed = null, PORT: port = '3000' } = process.env;
const models = process.env.GLIMBRA_SERVICE_MODELS ?? (await ensureModelFiles(`${root}/node_modules/.cache/models`));
const { origin } = await startService({ port: Number(port), jobMs: 2000, feed, models, print: console.log });
console.log(`The stand-in for the remote service answers at ${origin}`);
