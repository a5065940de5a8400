// Starts the stand-in for the remote service in this process, from its sources.
import { runnerImport } from 'vite';
import { root } from '../setup/root.mjs';

const load = async (path) =>
  (await runnerImport(`${root}/${path}`, { configFile: false, resolve: { tsconfigPaths: true } })).module;

export async function runService(options) {
  const { startService } = await load('service/index.ts');
  const { ensureModelFiles } = await load('scripts/models/model-files.ts');
  const models = process.env.GLIMBRA_SERVICE_MODELS ?? (await ensureModelFiles(`${root}/node_modules/.cache/models`));
  return startService({ jobMs: 2000, models, print: console.log, ...options });
}
