// Builds don't contain the agent's page by default.
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { endApps, startApp } from './app';

const PAGES = resolve(import.meta.dirname, '../dist/.desktop-renderer');
const isBuiltWithAgent = process.env.VITE_GLIMBRA_AGENT_MODE?.trim().toLowerCase() === 'true';

afterAll(endApps);

test.skipIf(isBuiltWithAgent)("the agent's code is absent, and its URL leads to the editor", async () => {
  const scripts = readdirSync(PAGES, { recursive: true, encoding: 'utf8' }).filter((name) => /\.(js|css)$/.test(name));
  expect(scripts.length).toBeGreaterThan(0);
  // Names in the agent's code that no minifier changes.
  const found = scripts.filter((name) =>
    /agent-chat-empty|agent-markdown/.test(readFileSync(join(PAGES, name), 'utf8')),
  );
  expect(found).toEqual([]);

  const page = await startApp().page();
  await page.goto(new URL('/agent', page.url()).href);
  await page.waitForURL((url) => url.pathname === '/');
  await page.locator('#root').getByText('Glimbra').first().waitFor();
});
