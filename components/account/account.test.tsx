/*
 * Tests the account module through its index: converting a host status to a session, formatting
 * credits, cleaning up the URL, sign-out events, the loaders and the account menu. The pure
 * functions are checked with tables of values. The loaders and the menu are rendered against a
 * fake bridge, and their effects are read from the stores or from the host's recorded calls. The
 * stores are shared by all tests, so they are reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useAuthConfigStore } from '@/stores/auth-config';
import { useCreditsStore } from '@/stores/credits';
import { useSessionStore } from '@/stores/session';
import { useSubscriptionStore } from '@/stores/subscription';
import { sampleSession } from '@/stores/testing/test-session';
import {
  desktopStatusToSession,
  dispatchUserSignOut,
  formatCreditUnits,
  isAgentModeEnabled,
  onUserSignOut,
  removeUrlSearchParam,
  ShellStoreLoader,
  SubscriptionLoader,
  UserMenu,
} from '.';

const session = useSessionStore.getState;

beforeEach(() => {
  session().reset();
  useCreditsStore.getState().reset();
  useSubscriptionStore.getState().reset();
  useAuthConfigStore.getState().reset();
});

const user = { id: 'ada', email: 'ada@glimbra.example', name: 'Ada' };

// Each row gives the mode, the user, and the expected name and email. A missing name falls back to
// the email, and then to a fixed label. A guest, or a signed-in status without a user, yields no
// session.
test.each([
  ['signed-in', user, 'Ada', user.email],
  ['signed-in', { ...user, name: null }, user.email, user.email],
  ['signed-in', { ...user, name: '', email: null }, 'Glimbra App User', ''],
  ['guest', user, undefined, undefined],
  ['signed-in', null, undefined, undefined],
] as const)('converts the host’s status “%s” with the user %j to a session', (mode, given, name, email) => {
  const converted = desktopStatusToSession({ auth: { mode, user: given } });
  expect([converted?.user.name, converted?.user.email, converted?.user.emailVerified]).toEqual([
    name,
    email,
    converted ? true : undefined,
  ]);
});

test.each([
  [1234, '12.34'],
  [5, '0.05'],
  [100, '1.00'],
  [0, '0.00'],
])('formats a balance of %d units as %s credits', (units, text) => expect(formatCreditUnits(units)).toBe(text));

test('removes a parameter from the URL without a new history entry', () => {
  const before = location.pathname + location.search;
  history.replaceState({}, '', `${location.pathname}?ref=1&credits_success=true#end`);
  // The spy is installed after the setup call above, so that call isn't counted.
  const replace = vi.spyOn(history, 'replaceState');
  // Removing an absent parameter leaves the history alone, and the result has the path and query
  // but not the fragment.
  expect(removeUrlSearchParam('checkout_id')).toBe(`${location.pathname}?ref=1&credits_success=true`);
  expect(replace).not.toHaveBeenCalled();
  expect(removeUrlSearchParam('credits_success')).toBe(`${location.pathname}?ref=1`);
  expect(removeUrlSearchParam('ref')).toBe(location.pathname);
  // No "?" remains after the last parameter is gone, and the fragment "#end" has been dropped as
  // well.
  expect(location.href).toBe(location.origin + location.pathname);
  replace.mockRestore();
  // The tests in this file share one page, so the address is put back for those that follow.
  history.replaceState({}, '', before);
});

test('notifies listeners of a sign-out until they unsubscribe', () => {
  const listener = vi.fn();
  const unsubscribe = onUserSignOut(listener);
  dispatchUserSignOut();
  unsubscribe();
  dispatchUserSignOut();
  expect(listener).toHaveBeenCalledOnce();
  expect(isAgentModeEnabled('desktop')).toBe(false);
});

test('loads the plan once per user, and again when the window gets the focus', async () => {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({ subscription: { tier: 100, status: 'active' } }),
  });
  const plan = useSubscriptionStore.getState;
  session().setSession(sampleSession('ada'));
  await render(<SubscriptionLoader />);
  // The session has a user but isn't marked as initialized yet, so the loader must not have
  // contacted the host.
  expect(host.log).toEqual([]);
  session().setInitialized();
  await vi.waitFor(() => expect(plan().lastFetchedUserId).toBe('ada'));
  expect(host.calls('api.request')).toHaveLength(1);
  window.dispatchEvent(new Event('focus'));
  // The focus loads the plan again even though `lastFetchedUserId` already names this user.
  await vi.waitFor(() => expect(host.calls('api.request')).toHaveLength(2));
  session().clearSession();
  // Clearing the session must also empty the plan, so that the next user doesn't see it.
  await vi.waitFor(() => expect(plan()).toMatchObject({ subscription: null, lastFetchedUserId: null }));
});

test('shows credits bought in the browser once the window gets the focus', async () => {
  installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({ credits: 24_000 }),
  });
  session().setSession(sampleSession('ada'));
  // Starting from a known 0 makes sure that the 24,000 below comes from the host's response.
  useCreditsStore.getState().setBalance(0);
  await render(<ShellStoreLoader />);
  window.dispatchEvent(new Event('focus'));
  await expect.poll(() => useCreditsStore.getState().balance).toBe(24_000);
});

test("the account menu shows the user's name and remaining credits", async () => {
  installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'api.request': sampleResponse({ credits: 0 }),
  });
  const actions = {
    onSignOut: vi.fn(),
    onOpenUserSettings: vi.fn(),
    onOpenCreditsDialog: vi.fn(),
    onOpenTopup: vi.fn(),
    onOpenInvitationDialog: vi.fn(),
  };
  // The empty name makes the button fall back to "ada", the start of the email. The exact match
  // below also proves that the button shows no amount for an empty balance.
  const screen = await render(<UserMenu user={{ ...user, name: '', emailVerified: false }} {...actions} />, {
    wrapper: TestLanguage,
  });
  const trigger = screen.getByRole('button', { name: 'ada', exact: true });
  await trigger.click();
  await expect.element(screen.getByText('0.00 available')).toBeVisible();
  await expect.element(screen.getByLabelText('Email not verified')).toBeVisible();
  const entries = [...document.querySelectorAll('[role=menuitem]')].map((entry) => entry.textContent);
  // The invitation entry is absent although its callback is passed, because the reset
  // configuration doesn't require an invitation. "Credits0.00 available" has no space because
  // `textContent` joins the label and the nested amount directly.
  expect(entries).toEqual(['Top up credits', 'Credits0.00 available', 'Profile Settings', 'Support', 'Sign Out']);
  await screen.getByRole('menuitem', { name: 'Sign Out' }).click();
  expect(actions.onSignOut).toHaveBeenCalledOnce();
  useCreditsStore.getState().setBalance(1234);
  // With a positive balance the amount appears in the button itself: 1234 units are 12.34 credits.
  await expect.element(screen.getByText('12.34')).toBeVisible();
});
