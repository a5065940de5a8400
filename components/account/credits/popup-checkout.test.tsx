import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useCreditsStore } from '@/stores/credits';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { CreditTopUpDialog } from './CreditTopUpDialog';

// A page without the desktop application

const packages = [{ id: 'CREDITS_50', displayName: '', description: '', credits: 50, bonusCredits: 0, price: 5 }];

beforeEach(() => {
  useCreditsStore.getState().reset();
  useSessionStore.getState().setSession(sampleSession('ada'));
});
afterEach(() => vi.restoreAllMocks());

async function buy(answers: unknown[]) {
  const popup = { closed: false, focus: vi.fn() };
  const openWindow = vi.spyOn(window, 'open').mockReturnValue(popup as unknown as Window);
  const ask = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(answers.shift() ?? {}));
  const [onSuccess, onOpenChange] = [vi.fn(), vi.fn()];
  const screen = await render(
    <CreditTopUpDialog open onOpenChange={onOpenChange} onSuccess={onSuccess} creditPackages={packages} />,
    { wrapper: TestLanguage },
  );
  await screen.getByRole('button', { name: 'Continue to Checkout' }).click();
  await expect.element(screen.getByRole('button', { name: 'Waiting for payment...' })).toBeDisabled();
  const { searchParams } = new URL(String(openWindow.mock.calls[0]?.[0]), location.origin);
  const { checkoutId } = JSON.parse(searchParams.get('metadata') ?? '{}');
  return { screen, popup, ask, onSuccess, onOpenChange, searchParams, checkoutId };
}

const tell = (checkoutId: string) =>
  window.postMessage({ type: 'glimbra:credits-topup-success', checkoutId }, location.origin);

test('pays in a window of its own and takes the credits when it says so', async () => {
  const { ask, onSuccess, onOpenChange, searchParams, checkoutId } = await buy([
    { verified: false, retryAfter: 1 },
    { verified: true, balance: 5000 },
  ]);
  expect([...searchParams.keys()]).toEqual(['productId', 'referenceId', 'customer', 'metadata', 'successUrl']);
  expect(searchParams.get('successUrl')).toBe(`${location.origin}/credits/success?checkout_id=${checkoutId}`);
  tell('another');
  tell(checkoutId);
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(onSuccess).toHaveBeenCalledExactlyOnceWith(5000);
  expect(useCreditsStore.getState().balance).toBe(5000);
  expect(ask).toHaveBeenCalledTimes(2);
});

test('says that the window was closed before anything was paid', async () => {
  const { screen, popup } = await buy([]);
  popup.closed = true;
  await expect.element(screen.getByText('Payment window was closed before checkout completed.')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Continue to Checkout' })).toBeEnabled();
});

test('a payment whose window was gone before it could say so has arrived all the same', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { popup, onSuccess, onOpenChange } = await buy([
    'no sense', // counts as "not yet", as a lost answer does
    { verified: false, retryAfter: 1 },
    { verified: true, balance: 5000 },
  ]);
  popup.closed = true;
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(onSuccess).toHaveBeenCalledExactlyOnceWith(5000);
});

test('the next user gets nothing of a payment that is under way', async () => {
  const { screen, ask, checkoutId } = await buy([]);
  useSessionStore.getState().setSession(sampleSession('bob'));
  await expect.element(screen.getByRole('button', { name: 'Continue to Checkout' })).toBeEnabled();
  expect(ask).not.toHaveBeenCalled();
  expect(checkoutId).toBeTruthy();
});

test('a payment that arrives after the dialog was closed is in the balance', async () => {
  let answer = (_: Response) => {};
  const { screen, ask, onSuccess, onOpenChange, checkoutId } = await buy([]);
  ask.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  tell(checkoutId);
  await expect.poll(() => ask.mock.calls.length).toBe(1);
  const show = (open: boolean) =>
    screen.rerender(<CreditTopUpDialog {...{ open, onOpenChange, onSuccess }} creditPackages={packages} />);
  await show(false);
  // Until then, nobody can pay a second time
  await show(true);
  await expect.element(screen.getByRole('button', { name: 'Waiting for payment...' })).toBeDisabled();
  await show(false);
  answer(Response.json({ verified: true, balance: 5000 }));
  await expect.poll(() => useCreditsStore.getState().balance).toBe(5000);
  expect(onSuccess).not.toHaveBeenCalled();
});
