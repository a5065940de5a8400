import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useCreditsStore } from '@/stores/credits';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { CreditTopUpDialog } from './CreditTopUpDialog';

// Tests pages without the desktop application

const packages = [{ id: 'CREDITS_50', displayName: '', description: '', credits: 50, bonusCredits: 0, price: 5 }];

beforeEach(() => {
  useCreditsStore.getState().reset();
  useSessionStore.getState().setSession(sampleSession('ada'));
});
afterEach(() => vi.restoreAllMocks());

async function buy(responses: unknown[]) {
  const popup = { closed: false, focus: vi.fn() };
  const openWindow = vi.spyOn(window, 'open').mockReturnValue(popup as unknown as Window);
  const fetchSpy = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(responses.shift() ?? {}));
  const [onSuccess, onOpenChange] = [vi.fn(), vi.fn()];
  const screen = await render(
    <CreditTopUpDialog open onOpenChange={onOpenChange} onSuccess={onSuccess} creditPackages={packages} />,
    { wrapper: TestLanguage },
  );
  await screen.getByRole('button', { name: 'Continue to Checkout' }).click();
  await expect.element(screen.getByRole('button', { name: 'Waiting for payment...' })).toBeDisabled();
  const { searchParams } = new URL(String(openWindow.mock.calls[0]?.[0]), location.origin);
  const { checkoutId } = JSON.parse(searchParams.get('metadata') ?? '{}');
  return { screen, popup, fetchSpy, onSuccess, onOpenChange, searchParams, checkoutId };
}

const reportPayment = (checkoutId: string) =>
  window.postMessage({ type: 'glimbra:credits-topup-success', checkoutId }, location.origin);

test('opens the checkout in a popup, and adds the credits when the popup reports the payment', async () => {
  const { fetchSpy, onSuccess, onOpenChange, searchParams, checkoutId } = await buy([
    { verified: false, retryAfter: 1 },
    { verified: true, balance: 5000 },
  ]);
  expect([...searchParams.keys()]).toEqual(['productId', 'referenceId', 'customer', 'metadata', 'successUrl']);
  expect(searchParams.get('successUrl')).toBe(`${location.origin}/credits/success?checkout_id=${checkoutId}`);
  reportPayment('another');
  reportPayment(checkoutId);
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(onSuccess).toHaveBeenCalledExactlyOnceWith(5000);
  expect(useCreditsStore.getState().balance).toBe(5000);
  expect(fetchSpy).toHaveBeenCalledTimes(2);
});

test('reports that the popup was closed before the payment', async () => {
  const { screen, popup } = await buy([]);
  popup.closed = true;
  await expect.element(screen.getByText('Payment window was closed before checkout completed.')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Continue to Checkout' })).toBeEnabled();
});

test('finds a payment whose popup was closed before it could report it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { popup, onSuccess, onOpenChange } = await buy([
    'no sense', // counts as "not paid yet", like a lost response
    { verified: false, retryAfter: 1 },
    { verified: true, balance: 5000 },
  ]);
  popup.closed = true;
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(onSuccess).toHaveBeenCalledExactlyOnceWith(5000);
});

test('drops a pending payment when another user signs in', async () => {
  const { screen, fetchSpy, checkoutId } = await buy([]);
  useSessionStore.getState().setSession(sampleSession('bob'));
  await expect.element(screen.getByRole('button', { name: 'Continue to Checkout' })).toBeEnabled();
  expect(fetchSpy).not.toHaveBeenCalled();
  expect(checkoutId).toBeTruthy();
});

test('updates the balance when a payment is confirmed after the dialog was closed', async () => {
  let respond = (_: Response) => {};
  const { screen, fetchSpy, onSuccess, onOpenChange, checkoutId } = await buy([]);
  fetchSpy.mockReturnValue(new Promise((resolve) => (respond = resolve)));
  reportPayment(checkoutId);
  await expect.poll(() => fetchSpy.mock.calls.length).toBe(1);
  const show = (open: boolean) =>
    screen.rerender(<CreditTopUpDialog {...{ open, onOpenChange, onSuccess }} creditPackages={packages} />);
  await show(false);
  // Until then, the user can't pay a second time
  await show(true);
  await expect.element(screen.getByRole('button', { name: 'Waiting for payment...' })).toBeDisabled();
  await show(false);
  respond(Response.json({ verified: true, balance: 5000 }));
  await expect.poll(() => useCreditsStore.getState().balance).toBe(5000);
  expect(onSuccess).not.toHaveBeenCalled();
});
