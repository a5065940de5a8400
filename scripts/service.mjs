// Runs the stand-in for the remote service on port 3000, for `GLIMBRA_DESKTOP_API_TARGET=local npm start`.
// GLIMBRA_SERVICE_FEED and GLIMBRA_SERVICE_MODELS name the folders it serves updates and model files from.
import { ensurePackages } from './setup/packages.mjs';
import { root } from './setup/root.mjs';

ensurePackages();
const { runnerImport } = await import('vite');
const { module } = await runnerImport(`${root}/service/index.ts`, {
  configFile: false,
  resolve: { tsconfigPaths: true },
});
const { GLIMBRA_SERVICE_FEED: feed = null, GLIMBRA_SERVICE_MODELS: models = null, PORT: port = '3000' } = process.env;
const { origin } = await module.startService({ port: Number(port), jobMs: 2000, feed, models, print: console.log });
console.log(`The stand-in for the remote service answers at ${origin}`);
