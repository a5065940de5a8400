// An agent's tool runs in a page that the user may open afterwards. The host runs in this process, and the test plays
// the part of the editor.
import { mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { configureHost } from '@/desktop/main/configuration';
import { registerAppEvents } from '@/desktop/main/lifecycle/app-events';
import type { DesktopHost } from '@/desktop/main/lifecycle/host';
import { createHost, startServices } from '@/desktop/main/lifecycle/start';
import { openMainWindow } from '@/desktop/main/lifecycle/windows/main-window';
import { createTestSnapshot } from '@/desktop/main/testing/test-store';
import { createShell } from '@/desktop/shell/shell';
import { windowsOnScreen } from '@/desktop/shell/testing/screen';
import { eventually, findPage } from './app';

const dist = resolve(import.meta.dirname, '../dist');
const folder = mkdtempSync(join(tmpdir(), 'glimbra-tools-'));
let host: DesktopHost;
let exited: Promise<number>;

beforeAll(async () => {
  // A page without an editor, because the test itself acts as the editor.
  process.env.GLIMBRA_DESKTOP_RENDERER_URL = 'glimbra-app://renderer/export-worker/index.html';
  process.argv = ['node', 'main.js', '--background'];
  let exit = (_: number) => {};
  exited = new Promise((done) => {
    exit = done;
  });
  const env = { ...process.env, GLIMBRA_DESKTOP_USER_DATA: folder, GLIMBRA_DESKTOP_TEST_PORT: '1' };
  const shell = createShell(
    {
      name: 'Glimbra',
      id: 'example.glimbra.test',
      version: '1.0.0',
      applicationFolder: dist,
      icon: '',
      bridgeScript: readFileSync(join(dist, 'host/bridge.js'), 'utf8'),
    },
    { platform: process.platform, env, on: () => {}, exit },
  );
  configureHost(shell);
  host = createHost(shell, null);
  registerAppEvents(host);
  await shell.app.whenReady();
  await startServices(host);
});

afterAll(async () => {
  host.shell.app.quit();
  expect(await exited).toBe(0);
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Does what the editor's page does after loading. */
async function actAsEditor(): Promise<void> {
  const page = await findPage(join(folder, 'engine/main'), (candidate) =>
    candidate.evaluate(() => 'glimbra' in window && document.readyState === 'complete'),
  );
  await page.evaluate(async (snapshot) => {
    const { editor, mcp } = window.glimbra ?? {};
    const begun = await editor?.takeOverSnapshot();
    document.title = String(begun?.currentSourceImageUrl);
    if (!begun) await editor?.setCurrentSnapshot(snapshot);
    mcp?.onToolCall(async ({ arguments: { image } }) => {
      await editor?.setCurrentSnapshot({ ...snapshot, currentSourceImageUrl: String(image) });
      return { content: [{ type: 'text', text: 'done' }] };
    });
    await mcp?.markReady();
  }, createTestSnapshot({}));
}

it("runs a tool without a window, and then shows the user the agent's work", async () => {
  const call = host.rendererTools.callTool('paint', { image: 'glimbra-local://material/made' });
  await actAsEditor();
  expect(await call).toEqual({ content: [{ type: 'text', text: 'done' }] });
  expect(await windowsOnScreen()).toEqual([]);

  await openMainWindow(host);
  await eventually('there is a window', async () => (await windowsOnScreen()).length === 1);
  await actAsEditor();
  const getCurrentImageUrl = () => host.store?.getCurrentEditorSnapshot()?.currentSourceImageUrl;
  expect(getCurrentImageUrl()).toBe('glimbra-local://material/made');
  const page = await findPage(join(folder, 'engine/main'), () => true);
  expect(await page.title()).toBe('glimbra-local://material/made');
});
