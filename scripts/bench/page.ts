// Runs functions of a page module in the installed Chromium, from a production build.
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { build, type PluginOption, preview } from 'vite';
import { findBrowser } from '../../desktop/shell/find-browser.mjs';

const root = resolve(import.meta.dirname, '../..');

const DOCUMENT = `<!doctype html><title>Benchmark</title><link rel="icon" href="data:,">
<script type="module">import * as entry from '/entry.js'; globalThis.entry = entry;</script>`;

export interface BenchPage {
  /** Calls an exported function of the module. Arguments and results must be serialisable. */
  run<Result>(name: string, ...args: readonly unknown[]): Promise<Result>;
  /** The peak memory of the page and its workers in MB. Undefined on systems other than Linux. */
  measurePeakMemory(): Promise<number | undefined>;
  close(): Promise<void>;
}

/** Opens a page with the module at `path`, relative to the repository's root. */
export async function openPage(path: string, plugins: PluginOption[] = []): Promise<BenchPage> {
  // Loading the benchmark has set this to "development".
  process.env.NODE_ENV = 'production';
  const outDir = await mkdtemp(join(tmpdir(), 'glimbra-bench-'));
  await build({
    configFile: false,
    root,
    plugins,
    publicDir: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    worker: { format: 'es' },
    build: {
      outDir,
      emptyOutDir: true,
      rolldownOptions: {
        input: join(root, path),
        preserveEntrySignatures: 'strict',
        output: { entryFileNames: 'entry.js' },
      },
    },
  });
  await writeFile(join(outDir, 'index.html'), DOCUMENT);
  const server = await preview({ configFile: false, root, logLevel: 'error', build: { outDir }, preview: { port: 0 } });
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
  const page = await browser.newPage();
  page.on('console', (message) => console.log(`  [page] ${message.text()}`));
  page.on('pageerror', (error) => console.error(error));
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  // The browser has work of its own to do for a moment after its start.
  await page.waitForTimeout(1500);
  return {
    run: (name, ...args) => page.evaluate(`entry[${JSON.stringify(name)}](...${JSON.stringify(args)})`),
    measurePeakMemory: async () => {
      const session = await browser.newBrowserCDPSession();
      const { processInfo } = await session.send('SystemInfo.getProcessInfo');
      const peaks = await Promise.all(
        processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => readPeak(id)),
      );
      return Math.max(...peaks) || undefined;
    },
    close: async () => {
      await browser.close();
      await server.close();
      await rm(outDir, { recursive: true, force: true });
    },
  };
}

async function readPeak(process: number): Promise<number> {
  const status = await readFile(`/proc/${process}/status`, 'utf8').catch(() => '');
  return Math.round(Number(/VmHWM:\s*(\d+)/.exec(status)?.[1] ?? 0) / 1024);
}
