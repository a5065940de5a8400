import { afterEach, expect, it } from 'vitest';
import { endTestHosts, startTestHost } from '../testing/test-host';
import { openMainWindow } from './windows/main-window';

afterEach(endTestHosts);

async function startSignedIn(args: readonly string[] = []) {
  const test = await startTestHost({ args });
  test.host.store?.setRemoteSignIn(
    {
      user: { id: 'ada', email: null, name: null },
      credential: { deviceId: 'dev_1', credential: 'secret', expiresAt: null },
      setCookieHeaders: [],
    },
    'https://glimbra.example',
  );
  const { shell, window } = test;
  const askForStatus = () => shell.messaging.call({ page: window().page, window: window() }, 'desktop:status');
  const countNotices = () => window().page.sent.filter(({ channel }) => channel === 'desktop:auth:revoked').length;
  return { ...test, askForStatus, countNotices };
}

it('reports a revoked sign-in once, as soon as the page listens', async () => {
  const { host, window, askForStatus, countNotices } = await startSignedIn();
  host.remoteApi?.handleAuthRevoked();
  window().page.finishLoading();
  expect(countNotices()).toBe(0);
  await askForStatus();
  await askForStatus();
  expect(countNotices()).toBe(1);
});

it('waits until the window is visible', async () => {
  const { host, window, askForStatus, countNotices } = await startSignedIn();
  window().page.finishLoading();
  await askForStatus();
  window().close();
  host.remoteApi?.handleAuthRevoked();
  expect([window().isVisible, countNotices()]).toEqual([false, 0]);
  await openMainWindow(host);
  expect(countNotices()).toBe(1);
});

it('waits until there is a window', async () => {
  const { host, window, askForStatus, countNotices } = await startSignedIn(['--tray']);
  host.remoteApi?.handleAuthRevoked();
  await openMainWindow(host);
  window().page.finishLoading();
  expect(countNotices()).toBe(0);
  await askForStatus();
  expect(countNotices()).toBe(1);
});
