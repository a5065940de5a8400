import { StrictMode } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AuthenticatedSiteNoticeCenter } from '@/components/account';
import { DesktopUpdatesPanel, DesktopUpdateToast } from '@/components/frame';
import { DesktopMcpBridge } from '@/components/mcp';
import { dialogOnDemand } from '@/components/ui';
import { type FakeResponses, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleStatus, sampleUpdateStatus } from '@/desktop/bridge/testing/samples.page';
import type { UpdateInstallResult } from '@/desktop/shared/updates';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { RootLayout } from './RootLayout';

const button = (name: string) => page.getByRole('button', { name, exact: true });
const shows = (text: string) => expect.element(page.getByText(text, { exact: true }).first()).toBeVisible();

beforeEach(() => localStorage.clear());

const start = async (content: React.ReactNode, responses: FakeResponses = {}) => {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus(),
    'updates.getStatus': sampleUpdateStatus(),
    'updates.consumeInstallResult': null,
    'updates.install': undefined,
    ...responses,
  });
  const page = (toast: React.ReactNode) => (
    <StrictMode>
      <RootLayout>{toast}</RootLayout>
    </StrictMode>
  );
  const { rerender } = await render(page(content));
  return { host, show: (next: React.ReactNode) => rerender(page(next)) };
};

test('the panel finds, downloads and installs an update, and shows errors', async () => {
  const { host } = await start(<DesktopUpdatesPanel />, {
    'updates.check': sampleUpdateStatus({ phase: 'error', error: 'The feed is broken.' }),
    'updates.download': sampleUpdateStatus({ phase: 'downloading' }),
  });
  await shows('Not checked yet');
  await button('Check for Updates').click();
  await shows('The feed is broken.');
  host.respond('updates.check', () => Promise.reject(new Error('')));
  await button('Check for Updates').click();
  await shows('Update action failed.');

  host.send(
    'updates.onStatusUpdated',
    sampleUpdateStatus({ phase: 'available', availableVersion: '1.2.0', canDownload: true }),
  );
  await shows('Version 1.2.0 is available.');
  await button('Download update').click();
  const progress = { percent: 49.6, transferred: 1536, total: 10240, bytesPerSecond: 9 };
  host.send('updates.onStatusUpdated', sampleUpdateStatus({ phase: 'downloading', progress }));
  await shows('50% · 1.5 KB of 10 KB');
  host.send(
    'updates.onStatusUpdated',
    sampleUpdateStatus({ phase: 'downloading', progress: { ...progress, total: 0 } }),
  );
  await shows('50%');
  expect(button('Check for Updates').query()).toBeNull();

  host.send(
    'updates.onStatusUpdated',
    sampleUpdateStatus({ phase: 'downloaded', canDownload: true, canInstall: true }),
  );
  await button('Restart & Install').click();
  await expect.element(button('Restart & Install')).toBeDisabled();
  expect(button('Download update').query()).toBeNull();
  expect(host.calls('updates.install')).toHaveLength(1);

  // The user has cancelled the restart when asked about unsaved work.
  host.send('updates.onStatusUpdated', sampleUpdateStatus({ phase: 'installing' }));
  host.send('updates.onStatusUpdated', sampleUpdateStatus({ phase: 'downloaded', canInstall: true }));
  await expect.element(button('Restart & Install')).toBeEnabled();
});

test('a failed install is reported, wherever it was started', async () => {
  const { host } = await start(<DesktopUpdateToast />);
  await vi.waitFor(() => expect(host.listeners('updates.onStatusUpdated')).toBeGreaterThan(0));
  host.send('updates.onStatusUpdated', sampleUpdateStatus({ phase: 'installing' }));
  host.send('updates.onStatusUpdated', sampleUpdateStatus({ phase: 'error', error: 'The disk is full.' }));
  await shows('Update not completed');
  await shows('The disk is full.');
});

test('a required update is announced until it is installed, and the notice about new terms is held back until then', async () => {
  const compatibility = { minimumVersion: '2.0.0', required: true, checkedAt: 1, error: false };
  useSessionStore.getState().setSession(sampleSession('ada'));
  const content = [
    <DesktopUpdateToast key="toast" />,
    <AuthenticatedSiteNoticeCenter key="terms" includeCurrentLegalNotice />,
  ];
  const { host } = await start(content, {
    'updates.getStatus': sampleUpdateStatus({ compatibility, phase: 'downloaded', canInstall: true }),
    'updates.install': () => Promise.reject(new Error('The disk is full')),
  });
  const terms = page.getByText('Terms updated');
  const description =
    'Update to 2.0.0 or later to continue AI generation and purchases. Local editing and export remain available.';
  await expect.element(page.getByRole('region', { name: 'Update required' })).toHaveTextContent(description);
  expect(page.getByText('Update ready').query()).toBeNull();
  await button('Restart & Install').click();
  await shows('The update could not be completed. Check your connection and try again, or download the installer.');
  await expect.element(terms).not.toBeVisible();

  host.send('updates.onStatusUpdated', sampleUpdateStatus());
  await expect.element(page.getByRole('region', { name: 'Update required' })).not.toBeInTheDocument();
  await expect.element(terms).toBeVisible();
});

test('the result of the last install and each new version are announced once, but not over the About dialog', async () => {
  const results: UpdateInstallResult[] = [
    { status: 'failed', fromVersion: '1.0.0', targetVersion: '1.1.0', startedAt: 1, checkedAt: 2 },
  ];
  const { host, show } = await start(<DesktopUpdateToast />, {
    'updates.consumeInstallResult': () => results.pop() ?? null,
  });
  await shows('Glimbra is still on the previous version. Try installing version 1.1.0 again.');

  const downloaded = (availableVersion: string) => {
    const status = sampleUpdateStatus({ phase: 'downloaded', availableVersion, canInstall: true });
    host.respond('updates.getStatus', status);
    host.send('updates.onStatusUpdated', status);
  };
  await show(<DesktopUpdateToast suppressToast />);
  downloaded('1.1.0');
  expect(page.getByText('Update ready').query()).toBeNull();
  await show(<DesktopUpdateToast />);
  await shows('Update ready');
  await button('Restart & Update').click();
  expect(host.calls('updates.install')).toHaveLength(1);

  await vi.waitFor(() => expect(page.getByText('Update ready').query()).toBeNull());
  downloaded('1.1.0');
  expect(page.getByText('Update ready').query()).toBeNull();
  downloaded('1.2.0');
  await shows('Update ready');
});

/** Shows an icon with unsaved changes, and the notice that offers a reload for a newer version. */
async function startWithUnsavedIcon() {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const Replaced = dialogOnDemand(() => Promise.reject(new Error('Not found')));
  const content = (
    <>
      <DesktopMcpBridge />
      <Replaced />
    </>
  );
  const { host } = await start(content, {
    'editor.takeOverSnapshot': null,
    'editor.setCurrentSnapshot': (given) => given,
    'editor.noteUnsaved': undefined,
    'editor.hasHeldSnapshot': false,
    'mcp.markReady': undefined,
  });
  useEditorStore.getState().resetEditor();
  const isMarkedUnsaved = () => host.calls('editor.noteUnsaved').at(-1)?.[0];
  useEditorStore.getState().setUploadedImages([{ id: 'logo', file: null, preview: '' }]);
  useEditorStore.getState().updateIconScale(60);
  await expect.poll(isMarkedUnsaved).toBe(true);
  const onLeave = vi.fn((event: Event) => event.preventDefault());
  navigation.addEventListener('navigate', onLeave);
  onTestFinished(() => navigation.removeEventListener('navigate', onLeave));
  return { host, isMarkedUnsaved, onLeave };
}

test('the page is not reloaded when its work cannot be stored', async () => {
  const { host, onLeave } = await startWithUnsavedIcon();
  host.respond('editor.setCurrentSnapshot', () => Promise.reject(new Error('The disk is full')));
  useEditorStore.getState().updateIconScale(70);
  await button('Reload').click();
  await shows('Your work could not be saved.');
  expect(onLeave).not.toHaveBeenCalled();
  expect(useEditorStore.getState().hasUnsavedChanges).toBe(true);
});

test('a reload stores the latest change first, and leaves the work marked as unsaved in case the host quits', async () => {
  const { host, isMarkedUnsaved, onLeave } = await startWithUnsavedIcon();
  host.respond('editor.setCurrentSnapshot', async (given) => {
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(onLeave).not.toHaveBeenCalled();
    return given;
  });
  useEditorStore.getState().updateIconScale(70);
  await button('Reload').click();
  await expect.poll(() => onLeave.mock.calls.length).toBe(1);
  expect(host.calls('editor.setCurrentSnapshot').at(-1)?.[0]).toMatchObject({ processingOptions: { iconScale: 70 } });
  expect(isMarkedUnsaved()).toBe(true);
});
