// Serves the editor without a host, for an ordinary browser, with the stand-in service.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { build, type InlineConfig, preview } from 'vite';
import { findBrowser } from '@/desktop/shell/find-browser.mjs';
import { type Service, startService } from '@/service';
import { SKIP_WELCOME } from './user';

const PROJECT = resolve(import.meta.dirname, '..');
const TIMEOUT_MS = 40_000;
/** A timeout that includes building the site. Use it for `beforeAll` as well. */
export const SITE_START_MS = 120_000;

export interface WebSite {
  readonly service: Service;
  /** Its pages share cookies and storage, as tabs do. */
  readonly browser: BrowserContext;
  /** Opens the editor in another tab. */
  readonly open: () => Promise<Page>;
  /** Opens the editor as on another machine, with its own cookies and storage. */
  readonly openElsewhere: () => Promise<Page>;
  readonly close: () => Promise<void>;
}

export async function startWebSite(): Promise<WebSite> {
  const service = await startService();
  process.env.GLIMBRA_API_BASE_URL = service.origin;
  const folder = await mkdtemp(join(tmpdir(), 'glimbra-web-'));
  const config: InlineConfig = {
    configFile: resolve(PROJECT, 'vite.config.ts'),
    root: resolve(PROJECT, 'app'),
    logLevel: 'error',
    preview: { port: 0 },
    environments: {
      client: { build: { outDir: folder, rolldownOptions: { input: resolve(PROJECT, 'app/gallery/web.html') } } },
    },
  };
  process.env.NODE_ENV = 'production'; // with the test runner's value, pages would be slow
  await build(config);
  const server = await preview(config);
  const { port } = new URL(server.resolvedUrls?.local[0] ?? '');
  const chromiumProcess = await chromium.launch({ executablePath: findBrowser() });
  const browser = await createMachine(chromiumProcess);
  const openAt = async (machine: BrowserContext) => {
    const page = await machine.newPage();
    // Browsers don't create passkeys for IP addresses.
    await page.goto(`http://localhost:${port}/gallery/web.html`, { timeout: SITE_START_MS });
    await page.getByTestId('editor-header').waitFor({ timeout: SITE_START_MS });
    return page;
  };
  return {
    service,
    browser,
    open: () => openAt(browser),
    openElsewhere: async () => openAt(await createMachine(chromiumProcess)),
    async close() {
      await chromiumProcess.close();
      await server.close();
      await service.close();
      await rm(folder, { recursive: true });
      delete process.env.GLIMBRA_API_BASE_URL;
    },
  };
}

async function createMachine(chromiumProcess: Browser): Promise<BrowserContext> {
  const machine = await chromiumProcess.newContext({ viewport: { width: 1360, height: 900 }, reducedMotion: 'reduce' });
  machine.setDefaultTimeout(TIMEOUT_MS);
  await machine.addInitScript(SKIP_WELCOME);
  return machine;
}
