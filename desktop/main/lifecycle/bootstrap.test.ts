import { closeSync, openSync, writeSync } from 'node:fs';
import { afterEach, expect, it, vi } from 'vitest';
import { DesktopRemoteApiProxy } from '../remote-api/remote-api-proxy';
import { renewSafetyCopy } from '../store/repair/safety-copy';
import { createTestHost, endTestHosts, startTestHost } from '../testing/test-host';
import { createTestFolder, openTestStore } from '../testing/test-store';
import { openAboutWindow } from './about';
import { quitDesktopApp } from './graceful-quit';
import { startServices } from './start';
import { ensureMcpRendererWindow, openMainWindow } from './windows/main-window';

const CREDITS = 'glimbra://open?kind=credits&checkout_id=ch_1';
const SUBSCRIPTION = 'glimbra://open?kind=subscription&checkout_id=ch_2';

afterEach(async () => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  await endTestHosts();
});

it.each<[args: readonly string[], env: string, windows: number]>([
  [[], '', 1],
  [['--tray'], '', 0],
  [['--tray', 'glimbra://open'], '', 0],
  [['--tray', CREDITS], '', 1],
  [['--tray'], 'GLIMBRA_DESKTOP_DISABLE_TRAY', 1],
])('started with the arguments %j and the variable "%s", has %d windows', async (args, env, windows) => {
  if (env) vi.stubEnv(env, '1');
  const { shell } = await startTestHost({ args });
  expect(shell.windows()).toHaveLength(windows);
});

it('reports a payment to the page once loaded, and keeps the first one until the page requests it', async () => {
  const { shell, window } = await startTestHost({ args: ['--tray', CREDITS] });
  const { page } = window();
  expect(page.sent).toEqual([]);
  page.finishLoading();
  const credits = { kind: 'credits', checkoutId: 'ch_1' };
  expect(page.sent).toEqual([{ channel: 'desktop:app:payment-return', payload: credits }]);

  shell.app.events.emit('second-instance', { commandLine: ['node', 'main.js', SUBSCRIPTION] });
  const subscription = { kind: 'subscription', checkoutId: 'ch_2' };
  await vi.waitFor(() => expect(page.sent.at(-1)?.payload).toEqual(subscription));
  const consume = () => shell.messaging.call({ page, window: window() }, 'desktop:app:consume-pending-payment-return');
  expect(await consume()).toEqual(credits);
  expect(await consume()).toBeNull();
});

it('asks a page for its About view, and keeps the request until the page fetches it', async () => {
  const { host, shell, window } = await startTestHost({ args: ['--tray'] });
  await openAboutWindow(host);
  const { page } = window();
  page.finishLoading();
  expect(page.sent).toEqual([{ channel: 'desktop:app:open-about-requested', payload: undefined }]);
  const consume = () =>
    shell.messaging.call({ page, window: window() }, 'desktop:app:consume-pending-about-open-request');
  expect([await consume(), await consume()]).toEqual([true, false]);
});

it('notifies a hidden page only after it has reloaded for the user', async () => {
  const { host, window } = await startTestHost({ args: ['--tray'] });
  await ensureMcpRendererWindow(host);
  const { page } = window();
  page.finishLoading();
  vi.spyOn(window(), 'show').mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    page.isLoading = true;
  });
  await openAboutWindow(host);
  expect(page.sent).toEqual([]);
  page.finishLoading();
  expect(page.sent).toHaveLength(1);
});

it('ignores a second start until its services are ready, and then opens the window', async () => {
  const { host, shell } = await createTestHost({ args: ['--tray'] });
  const startAgain = (link?: string) =>
    shell.app.events.emit('second-instance', { commandLine: ['node', 'main.js', ...(link ? [link] : [])] });
  startAgain();
  startAgain('glimbra://open');
  await startServices(host);
  expect(shell.windows()).toHaveLength(0);
  startAgain();
  await vi.waitFor(() => expect(shell.windows()).toHaveLength(1));
});

it('opens its window when the user clicks its icon in the dock', async () => {
  const { shell, window } = await startTestHost({ platform: 'darwin' });
  window().close();
  expect(window().isVisible).toBe(false);
  shell.app.events.emit('activate');
  await vi.waitFor(() => expect(window().isVisible).toBe(true));
  shell.app.events.emit('open-link', CREDITS);
  await vi.waitFor(() => expect(window().page.isLoading).toBe(true));
  window().page.finishLoading();
  await vi.waitFor(() => expect(window().page.sent.at(-1)?.channel).toBe('desktop:app:payment-return'));
});

it('only uses a sign-in with the service that issued it', async () => {
  const folder = createTestFolder();
  const start = async () => {
    const { store } = (await startTestHost({ folder })).host;
    if (!store) throw new Error('There is no store.');
    return store;
  };
  (await start()).setSignedInUser({ id: 'u1', email: null, name: null });
  expect((await start()).getAuthState().mode).toBe('signed-in');
  vi.stubEnv('GLIMBRA_API_BASE_URL', 'https://other.example//');
  const store = await start();
  expect(store.getAuthState().mode).toBe('unknown');
  store.setSignedInUser({ id: 'u1', email: null, name: null });
  expect((await start()).getAuthState().mode).toBe('signed-in');
});

it("removes deleted images from the page engine's cache, and all images when a user signs out", async () => {
  const { host, shell } = await startTestHost();
  host.store?.continueAsGuest();
  const material = await host.store?.importMaterialBytes(Uint8Array.of(1), { fileName: 'a.png' });
  await host.store?.deleteMaterial(material?.id ?? '');
  const url = material?.assetUrl;
  expect(shell.clearedUrls).toEqual([[url, `${url}?thumb=1`, `${url}?thumb=1&form=webp`]]);
  host.store?.setSignedInUser({ id: 'u1', email: null, name: null });
  expect(shell.clearedUrls).toHaveLength(1); // the guest's open images move into the account
  host.store?.clearAuth();
  expect(shell.clearedUrls.slice(1)).toEqual([null]);
});

it('opens its window even if the service never responds', async () => {
  vi.spyOn(DesktopRemoteApiProxy.prototype, 'restoreSession').mockReturnValue(new Promise(() => {}));
  const { host, window } = await createTestHost();
  await startServices(host);
  expect(window()).toMatchObject({ isVisible: true, page: { isLoading: true } });
});

it('renews no session when it is quit before it has started', async () => {
  const restoreSession = vi.spyOn(DesktopRemoteApiProxy.prototype, 'restoreSession');
  const { host, shell } = await createTestHost();
  const started = startServices(host);
  quitDesktopApp(host);
  await started;
  expect(restoreSession).not.toHaveBeenCalled();
  expect([shell.exitCodes, shell.windows()]).toEqual([[0], []]);
});

it("doesn't count a start as successful if its window fails just before the services are ready", async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { host, window } = await createTestHost({
    createMcpServer: async () => {
      window().emit('failed', new Error('The browser failed to start.'));
      throw new Error('It is too late.');
    },
  });
  await startServices(host);
  expect([host.hasFailed, host.successTimer]).toEqual([true, undefined]);
});

it('leaves the window in the tray when the user closes it during the start', async () => {
  const { host, window } = await createTestHost();
  const started = startServices(host);
  window().close();
  await started;
  expect(window().isVisible).toBe(false);
  await openMainWindow(host);
  expect(window()).toMatchObject({ isVisible: true, page: { isLoading: true } });
});

it("continues when the session can't be restored", async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const failure = new Error('offline');
  vi.spyOn(DesktopRemoteApiProxy.prototype, 'restoreSession').mockRejectedValue(failure);
  const { window } = await startTestHost();
  expect(window().isVisible).toBe(true);
  expect(warn).toHaveBeenCalledWith('Failed to restore Desktop session:', failure);
});

it('repairs a database whose damage only shows when its records are read', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const folder = createTestFolder();
  const store = await openTestStore(folder);
  await store.importMaterialBytes(Buffer.from('logo'), { fileName: 'logo.png' });
  await renewSafetyCopy(store.db, store.databasePath);
  const materials = store.db.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'materials'");
  const page = Number(materials.pluck().get());
  const pageSize = Number(store.db.pragma('page_size', { simple: true }));
  store.close(); // closed cleanly, so the next start has no reason to check the file
  const file = openSync(store.databasePath, 'r+');
  writeSync(file, Buffer.alloc(pageSize, 0xab), 0, pageSize, (page - 1) * pageSize);
  closeSync(file);

  const { host } = await startTestHost({ folder });
  expect(host.store?.listMaterials()).toHaveLength(1);
});
