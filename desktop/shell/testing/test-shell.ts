// Runs the real shell with a real engine, on pages that the test provides.
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';
import { createShell } from '../shell';
import type { Shell, ShellWindow, WindowOptions } from '../types';

const WINDOW: WindowOptions = {
  title: 'Glimbra',
  width: 1360,
  height: 900,
  minimumSize: { width: 1080, height: 720 },
  profile: 'main',
};

async function buildBridgeScript(): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      rolldownOptions: {
        input: resolve(import.meta.dirname, 'plain-bridge.page.ts'),
        output: { format: 'iife' },
      },
    },
  });
  const [bundle] = [result].flat();
  if (!bundle || !('output' in bundle)) throw new Error('The bridge script was not built.');
  return bundle.output[0].code;
}

export interface TestShell {
  readonly shell: Shell;
  /** The exit codes of calls that would have ended the process. */
  readonly exitCodes: readonly number[];
  /** Returns the URL of a page with this body. The page has `transport`, and `report(value)` for the test. */
  addPage(html: string): string;
  open(url: string, options?: Partial<WindowOptions>): ShellWindow;
  /** The paths of all requested pages. */
  readonly served: readonly string[];
  /** Resolves to the next value that a page reports. */
  nextReport(): Promise<unknown>;
  close(): Promise<void>;
}

/** `env` decides whether there is a display. */
export async function startTestShell(env: NodeJS.ProcessEnv = {}): Promise<TestShell> {
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-shell-'));
  const exitCodes: number[] = [];
  let exited = () => {};
  const exit = new Promise<void>((done) => {
    exited = done;
  });
  const shell = createShell(
    {
      name: 'Glimbra',
      id: 'example.glimbra.test',
      version: '1.0.0',
      applicationFolder: folder,
      icon: '',
      bridgeScript: await buildBridgeScript(),
    },
    {
      platform: process.platform,
      env: { PATH: process.env.PATH, ...env, GLIMBRA_DESKTOP_USER_DATA: folder },
      on: () => {},
      exit(code) {
        exitCodes.push(code);
        exited();
      },
    },
  );
  await shell.app.whenReady();

  const pages = new Map<string, string>();
  const served: string[] = [];
  shell.schemes.handle('glimbra-app', ({ url }) => {
    const { pathname } = new URL(url);
    served.push(pathname);
    const html = pages.get(pathname);
    if (html === undefined) return new Response('Not found', { status: 404 });
    const report = '<script>const report = (value) => transport.send("report", value);</script>';
    const icon = '<link rel="icon" href="data:,">'; // or the engine requests one at any time, and logs an error
    return new Response(`<!doctype html>${icon}${report}${html}`, { headers: { 'content-type': 'text/html' } });
  });

  return {
    shell,
    exitCodes,
    served,
    addPage(html) {
      const path = `/${pages.size}.html`;
      pages.set(path, html);
      return `glimbra-app://renderer${path}`;
    },
    open(url, options) {
      const window = shell.createWindow({ ...WINDOW, ...options });
      window.page.load(url);
      return window;
    },
    nextReport: () =>
      new Promise((done) => {
        const remove = shell.messaging.listen('report', (_, value) => {
          remove();
          done(value);
        });
      }),
    async close() {
      shell.app.exit(0);
      await exit;
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
