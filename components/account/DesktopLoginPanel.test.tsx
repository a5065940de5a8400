/*
 * Drives the login panel against a fake desktop bridge and checks what the user sees in each phase
 * of a browser sign-in. Each test gets its host from `start`, clicks through the page, and then
 * plays the host's part by sending events or by replacing a response. Results show up in three
 * places: the label and state of the sign-in button, the toast texts, and the calls recorded by
 * the host or by `onStatusChange`.
 */
import { StrictMode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { DesktopStatus } from '@/desktop/shared/status';
import { useBrowserSignInPhase } from '@/stores/browser-sign-in';
import { useToast } from '@/stores/toast';
import { DesktopLoginPanel } from './DesktopLoginPanel';

const onStatusChange = vi.fn();
const signIn = page.getByRole('button', { name: 'Sign in with Glimbra' });
const waiting = page.getByRole('button', { name: 'Waiting for browser...' });

/**
 * Prints the toast store as plain text, since the panel itself renders no toasts. A toast becomes
 * "title: description", which is the form the tests search for.
 */
function Toasts() {
  return <p>{useToast().toasts.map(({ title, description }) => `${title}: ${description}`)}</p>;
}

const start = async () => {
  const host = installFakeBridge({
    'app.signInWithGlimbra': sampleStatus(),
    'app.prewarmSignIn': undefined,
    'app.openExternal': undefined,
  });
  await render(
    <StrictMode>
      <Toasts />
      <DesktopLoginPanel onStatusChange={onStatusChange} />
    </StrictMode>,
  );
  return host;
};

beforeEach(() => {
  // The phase lives in a store outside the component, so it outlasts a test. A phase left over
  // from the test before would start the panel with the waiting label, and `signIn` would find no
  // button.
  useBrowserSignInPhase.setState('idle');
  onStatusChange.mockClear();
});

test('waits while the browser is open, until the host reports the outcome', async () => {
  const host = await start();
  await signIn.click();
  await waiting.click(); // as a user does after closing the browser tab
  // The waiting button stays clickable once the browser has opened, and a click on it starts
  // another sign-in. That makes two calls.
  await vi.waitFor(() => expect(host.calls('app.signInWithGlimbra')).toHaveLength(2));
  await expect.element(page.getByRole('button', { name: 'Continue as Guest' })).toBeEnabled();
  host.send('app.onSignInFailed', 'Desktop browser sign in was CANCELED');
  await expect.element(signIn).toBeEnabled();
  // `query` looks once without retrying. It is meaningful here because the wait for the enabled
  // sign-in button shows that the panel has already handled the cancellation, which must not
  // produce a toast, unlike the expiry below.
  expect(page.getByText('Sign in failed').query()).toBeNull();

  await signIn.click();
  host.send('app.onSignInFailed', 'Desktop browser sign in expired');
  await expect.element(page.getByText('Sign in failed: Desktop browser sign in expired')).toBeVisible();
  expect(host.calls('app.prewarmSignIn')).toHaveLength(2);

  await signIn.click();
  await expect.element(waiting).toBeEnabled();
  const status = sampleStatus({ userId: 'ada' });
  host.send('app.onSignInCompleted', status);
  await expect.element(page.getByText('Signed in: Glimbra App is connected to your account.')).toBeVisible();
  expect(onStatusChange).toHaveBeenLastCalledWith(status);
});

test("while the browser is starting, the user can't sign in again, but can continue as a guest", async () => {
  const host = await start();
  // Holding this promise open keeps the panel in the phase where the button is disabled. Resolving
  // it lets the panel go on to wait for the browser, with the button enabled again.
  const opened = Promise.withResolvers<DesktopStatus>();
  host.respond('app.signInWithGlimbra', () => opened.promise);
  await signIn.click();
  await expect.element(waiting).toBeDisabled();
  await expect.element(page.getByRole('button', { name: 'Continue as Guest' })).toBeEnabled();
  opened.resolve(sampleStatus());
  await expect.element(waiting).toBeEnabled();
});

test("tells the user that the service can't be reached, and opens links in the browser", async () => {
  const host = await start();
  host.respond('app.signInWithGlimbra', () => Promise.reject(new TypeError('fetch failed')));
  await signIn.click();
  await expect.element(page.getByText('The Glimbra service can’t be reached.')).toBeVisible();
  await expect.element(signIn).toBeEnabled();
  await page.getByRole('button', { name: 'Help' }).click();
  expect(host.calls('app.openExternal')).toEqual([['https://glimbra.example/#faq']]);
});
