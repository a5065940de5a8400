// Runs the stand-in for the remote service on port 3000, for `GLIMBRA_DESKTOP_API_TARGET=local npm start`.
// GLIMBRA_SERVICE_FEED and GLIMBRA_SERVICE_MODELS name the folders with the updates and the model files to serve.
import { ensurePackages } from './setup/packages.mjs';

ensurePackages();
const { runService } = await import('./service/run-service.mjs');
const { GLIMBRA_SERVICE_FEED: feed = null, PORT: port = '3000' } = process.env;
const { origin } = await runService({ port: Number(port), feed });
console.log(`The stand-in for the remote service is running at ${origin}`);
