import { StrictMode, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { dropOpenWork } from '@/client/account/drop-open-work';
import { desktopCloudSyncManager } from '@/client/sync/cloud-sync-manager';
import { createSyncProgress } from '@/client/sync/sync-progress';
import type { IconGeneratorProps } from '@/components/editor';
import { type FakeResponses, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleStatus, sampleUpdateStatus } from '@/desktop/bridge/testing/samples.page';
import type { DesktopStatus } from '@/desktop/shared/status';
import { useEditorStore } from '@/stores/editor';
import { useGeneratorStore } from '@/stores/generator';
import { getSessionUserId, useSessionStore } from '@/stores/session';
import { RootLayout } from '../layout/RootLayout';
import { DesktopShell } from './DesktopShell';
import { saveSignOutNotice } from './shell-services';

/** Shows its user and the number of images on opening. `initialUsers` reveals a user who is a guest for a moment. */
function Editor({ session, initialWorkspaceMode }: IconGeneratorProps) {
  const [firstUser] = useState(getSessionUserId);
  useEffect(() => {
    initialUsers.push(firstUser);
  }, [firstUser]);
  const [images] = useState(() => useEditorStore.getState().uploadedImages.length);
  return <main>{`${initialWorkspaceMode} editor of ${session?.user.id ?? 'a guest'} with ${images} images`}</main>;
}
const initialUsers: (string | null)[] = [];
vi.mock('@/components/editor', () => ({ IconGenerator: Editor, LeaveConfirmation: () => null }));

const unknownStatus = (hasDeviceCredential: boolean): DesktopStatus => {
  const status = sampleStatus();
  return { ...status, auth: { ...status.auth, mode: 'unknown', hasDeviceCredential } };
};

const start = async (responses: FakeResponses, isStrict = true) => {
  const host = installFakeBridge({
    'app.prewarmSignIn': undefined,
    'app.consumePendingAboutOpenRequest': false,
    'app.consumePendingPaymentReturn': null,
    'app.consumeRepairNotice': false,
    'updates.consumeInstallResult': null,
    ...responses,
  });
  const shell = (
    <RootLayout>
      <DesktopShell initialPresets={[]} suppressInitialLoadingScreen />
    </RootLayout>
  );
  await render(isStrict ? <StrictMode>{shell}</StrictMode> : shell);
  return host;
};

const shows = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible();
const isShown = (text: string) => page.getByText(text).query() !== null;
const GUEST_BUTTON = 'Continue as Guest';
const initialUrl = location.href;

beforeEach(() => {
  initialUsers.length = 0;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  useSessionStore.getState().reset();
  dropOpenWork();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  history.replaceState(null, '', initialUrl);
});

test('the status is requested six times, with growing delays, before the sign-in screen is shown without it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const getStatus = () => Promise.reject(new Error('The host is still starting'));
  const host = await start({ 'app.getStatus': getStatus }, false);
  const calls = () => host.calls('app.getStatus').length;
  for (const [index, wait] of [120, 300, 480, 660, 840].entries()) {
    await vi.advanceTimersByTimeAsync(wait - 1);
    expect(calls()).toBe(index + 1);
    expect(isShown(GUEST_BUTTON)).toBe(false);
    await vi.advanceTimersByTimeAsync(1);
    expect(calls()).toBe(index + 2);
  }
  await shows(GUEST_BUTTON);
  await vi.advanceTimersByTimeAsync(2000);
  expect(calls()).toBe(6);
  expect(host.calls('app.prewarmSignIn')).toEqual([]);
});

test('in a browser the page explains that it needs the desktop application', async () => {
  await render(<DesktopShell initialPresets={[]} />, { wrapper: RootLayout });
  await shows('Desktop bridge unavailable');
});

test('a stored session is restored once, behind the startup screen', async () => {
  const restoredStatus = Promise.withResolvers<DesktopStatus>();
  const host = await start({
    'app.getStatus': unknownStatus(true),
    'app.restoreSession': () => restoredStatus.promise,
  });
  await vi.waitFor(() => expect(host.calls('app.restoreSession')).toHaveLength(1));
  expect(isShown(GUEST_BUTTON)).toBe(false);
  restoredStatus.resolve(sampleStatus({ userId: 'ada' }));
  await shows('app-icon editor of ada with 0 images');
  expect(new Set(initialUsers)).toEqual(new Set(['ada']));

  host.send('app.onStatusUpdated', unknownStatus(true));
  await shows(GUEST_BUTTON);
  expect(host.calls('app.restoreSession')).toHaveLength(1);
});

test('a status that arrives while a session is being restored overrides the restored session', async () => {
  const restoredStatus = Promise.withResolvers<DesktopStatus>();
  const host = await start({
    'app.getStatus': unknownStatus(true),
    'app.restoreSession': () => restoredStatus.promise,
  });
  await vi.waitFor(() => expect(host.calls('app.restoreSession')).toHaveLength(1));
  host.send('app.onStatusUpdated', sampleStatus());
  restoredStatus.resolve(sampleStatus({ userId: 'ada' }));
  await shows('app-icon editor of a guest with 0 images');
  expect(useSessionStore.getState()).toMatchObject({ session: null, isPending: false, hasInitialized: true });
});

test("a guest's work is kept after signing in, and a user's work is never shown to another user", async () => {
  const host = await start({ 'app.getStatus': unknownStatus(false), 'app.continueAsGuest': sampleStatus() });
  await page.getByRole('button', { name: GUEST_BUTTON }).click();
  await shows('app-icon editor of a guest with 0 images');
  const editor = useEditorStore.getState();
  editor.addUploadedImage({ id: 'mat_1', file: null, preview: 'glimbra-local://material/mat_1' });
  editor.updateIconShape('circle');
  editor.setSelectedPresets(['ios']);
  useGeneratorStore.getState().setDescription('A fox');
  const prompts: string[] = [];

  const steps: readonly [DesktopStatus, string][] = [
    [unknownStatus(false), GUEST_BUTTON],
    [sampleStatus({ userId: 'ada' }), 'app-icon editor of ada with 1 images'],
    [unknownStatus(false), GUEST_BUTTON],
    [sampleStatus({ userId: 'ada' }), 'app-icon editor of ada with 1 images'],
    [unknownStatus(false), GUEST_BUTTON],
    [sampleStatus({ userId: 'bob' }), 'app-icon editor of bob with 0 images'],
  ];
  for (const [status, text] of steps) {
    host.send('app.onStatusUpdated', status);
    await shows(text);
    prompts.push(useGeneratorStore.getState().description);
  }
  expect(useEditorStore.getState()).toMatchObject(useEditorStore.getInitialState());
  expect(prompts).toEqual(['A fox', 'A fox', '', 'A fox', '', '']);
});

test('a revoked device leads back to the sign-in screen, with an explanation', async () => {
  const host = await start({ 'app.getStatus': sampleStatus({ userId: 'ada' }) });
  await shows('app-icon editor of ada with 0 images');
  host.send('app.onStatusUpdated', unknownStatus(false));
  host.send('app.onAuthRevoked', { title: 'Signed out of Glimbra', message: 'This device was removed.' });
  await shows('This device was removed.');
  await shows(GUEST_BUTTON);
  expect(useSessionStore.getState().session).toBeNull();
});

test('the cloud sync starts again when the connection returns, unless it is paused or the user is a guest', async () => {
  const startSync = vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();
  const getState = vi.spyOn(desktopCloudSyncManager, 'getState').mockResolvedValue(createSyncProgress('paused'));
  const host = await start({ 'app.getStatus': sampleStatus({ userId: 'ada' }) });
  await shows('app-icon editor of ada with 0 images');
  window.dispatchEvent(new Event('online'));
  await getState.mock.results[0]?.value;
  expect(startSync).not.toHaveBeenCalled();
  getState.mockResolvedValue(createSyncProgress('error'));
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => startSync.mock.calls.length).toBe(1);
  host.send('app.onStatusUpdated', sampleStatus());
  await shows('app-icon editor of a guest with 0 images');
  window.dispatchEvent(new Event('online'));
  expect(getState).toHaveBeenCalledTimes(2);
});

test("a sign-out that has closed the agent's page is explained once, on the sign-in screen", async () => {
  saveSignOutNotice({ title: 'Signed out of Glimbra', message: 'This device was removed.' });
  await start({ 'app.getStatus': unknownStatus(false) });
  await shows('This device was removed.');
  expect(sessionStorage).toHaveLength(0);
});

test('the next sign-in is prepared once the status has stopped changing', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const host = await start({ 'app.getStatus': sampleStatus() });
  await shows('app-icon editor of a guest with 0 images');
  await vi.advanceTimersByTimeAsync(600);
  flushSync(() => host.send('app.onStatusUpdated', sampleStatus()));
  await vi.advanceTimersByTimeAsync(650);
  expect(host.calls('app.prewarmSignIn')).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(100);
  expect(host.calls('app.prewarmSignIn')).toHaveLength(1);
});

test('a payment is held back until the user has signed in, and is written into the URL once', async () => {
  history.replaceState(null, '', '?workspace=iconset&subscription_success=true&checkout_id=old');
  // All URLs are recorded because the dialog that reads the payment removes it from the URL again.
  const replace = vi.spyOn(history, 'replaceState');
  const written = () =>
    replace.mock.calls.map(([, , url]) => Object.fromEntries(new URL(`${url}`, initialUrl).searchParams));
  const pending = [{ kind: 'credits', checkoutId: 'one' } as const];
  const host = await start({
    'app.getStatus': sampleStatus(),
    'app.consumePendingPaymentReturn': () => pending.pop() ?? null,
  });
  await shows('iconset editor of a guest with 0 images');
  expect(host.calls('app.consumePendingPaymentReturn')).toEqual([]);

  host.send('app.onStatusUpdated', sampleStatus({ userId: 'ada' }));
  await expect.poll(written).toContainEqual({ workspace: 'iconset', checkout_id: 'one', credits_success: 'true' });
  host.send('app.onPaymentReturn', { kind: 'subscription', checkoutId: 'two' });
  expect(written()).toContainEqual({ workspace: 'iconset', checkout_id: 'two', subscription_success: 'true' });
});

test('a repair of the library is announced once', async () => {
  const repairs = [true];
  await start({ 'app.getStatus': sampleStatus(), 'app.consumeRepairNotice': () => repairs.pop() ?? false });
  await shows('Your library has been repaired');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click();
  await expect.element(page.getByText('Your library has been repaired')).not.toBeInTheDocument();
});

test('the About dialog stays open when the screen behind it changes, and looks for updates once', async () => {
  const host = await start({
    'app.getStatus': unknownStatus(false),
    'updates.getStatus': sampleUpdateStatus(),
    'updates.check': sampleUpdateStatus({ phase: 'not-available' }),
  });
  await shows(GUEST_BUTTON);
  host.send('app.onOpenAboutRequested');
  await shows('v0.22.2 (build 32.1)');
  host.send('app.onStatusUpdated', sampleStatus());
  await shows('app-icon editor of a guest with 0 images');
  await shows('v0.22.2 (build 32.1)');
  await vi.waitFor(() => expect(host.calls('updates.check')).toHaveLength(1));
});
