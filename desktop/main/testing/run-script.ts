// Runs host modules in a separate Node process, for tests that patch the console or crash.
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { build } from 'vite';

const root = resolve(import.meta.dirname, '../../..');

export interface ScriptRun {
  readonly status: number | null;
  readonly stdout: string;
  readonly stderr: string;
}

export interface BuiltModules {
  /** Inside the project, so that packages are found. */
  readonly folder: string;
  run(script: string, env?: Readonly<Record<string, string>>): Promise<ScriptRun>;
  dispose(): void;
}

/** Builds modules of `desktop/main`; a script imports them as `./NAME.js`. */
export async function buildModules(input: Readonly<Record<string, string>>): Promise<BuiltModules> {
  const cache = join(root, 'node_modules/.cache');
  mkdirSync(cache, { recursive: true });
  const folder = mkdtempSync(join(cache, 'script-'));
  const paths = Object.entries(input).map(([name, path]) => [name, join(root, 'desktop/main', path)]);
  await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: { ssr: true, outDir: folder, rolldownOptions: { input: Object.fromEntries(paths) } },
  });
  return {
    folder,
    async run(script, env = {}) {
      writeFileSync(join(folder, 'run.mjs'), script);
      const child = spawn(process.execPath, [join(folder, 'run.mjs')], { env: { ...process.env, ...env } });
      const status = new Promise<number | null>((done) => child.once('close', done));
      const [stdout, stderr] = await Promise.all([text(child.stdout), text(child.stderr)]);
      return { status: await status, stdout, stderr };
    },
    dispose: () => rmSync(folder, { recursive: true, force: true }),
  };
}
