import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useAuthConfigStore } from '@/stores/auth-config';
import { getSessionUserId, useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { AuthDialog, type AuthDialogProps } from './AuthDialog';

const onOpenChange = vi.fn();
const onAuthSuccess = vi.fn();
const service = vi.fn<(path: string, body: Record<string, unknown>) => Response>();
const SIGNED_IN = { user: { id: 'ada' }, session: { id: 's' } };

beforeEach(() => {
  vi.resetAllMocks();
  useSessionStore.getState().reset();
  service.mockImplementation(() => Response.json(SIGNED_IN));
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) =>
    service(String(input).replace('/api/auth', ''), JSON.parse(String(options?.body ?? '{}'))),
  );
});
afterEach(() => vi.restoreAllMocks());

function configure(given: { autoVerify?: boolean; invitation?: boolean; google?: boolean } = {}) {
  const { autoVerify = true, invitation = false, google = false } = given;
  useAuthConfigStore.getState().reset();
  useAuthConfigStore.getState().hydrateFromSSR({
    emailAndPassword: { enabled: true },
    socialProviders: { google: { enabled: google } },
    captcha: { enabled: false },
    email: { configured: true, autoVerify },
    invitation: { required: invitation },
  });
}

const dialog = (props: Partial<AuthDialogProps> = {}) => (
  <AuthDialog open onOpenChange={onOpenChange} onAuthSuccess={onAuthSuccess} {...props} />
);
const open = (props?: Partial<AuthDialogProps>) => render(dialog(props), { wrapper: TestLanguage });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const codeBox = (position: number) => page.getByLabelText(`Character ${position} of invitation code`);
const readCode = () =>
  [1, 2, 3, 4, 5, 6, 7, 8].map((position) => (codeBox(position).element() as HTMLInputElement).value).join('');

async function fill(email: string, password: string) {
  await page.getByLabelText('Email').fill(email);
  await page.getByLabelText('Password', { exact: true }).fill(password);
}

test('signs in after a wrong password', async () => {
  configure();
  await open();
  await fill('ada@glimbra', 'Password1');
  await button('Sign In').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please enter a valid email address');
  expect(service).not.toHaveBeenCalled();

  service.mockImplementationOnce(() => Response.json({ message: 'Invalid email or password' }, { status: 401 }));
  await fill('ada@glimbra.example', 'Password2');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Invalid email or password');
  expect(page.getByText('Having trouble?').query()).toBeNull();

  // The field has kept the focus.
  await userEvent.keyboard('{Backspace}1{Enter}');
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(service).toHaveBeenCalledWith('/sign-in/email', { email: 'ada@glimbra.example', password: 'Password1' });
  expect([getSessionUserId(), onAuthSuccess.mock.calls.length]).toEqual(['ada', 1]);
});

test('offers help at once when the service cannot be reached', async () => {
  configure();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  service.mockImplementation(() => {
    throw new TypeError('Failed to fetch');
  });
  await open();
  await fill('ada@glimbra.example', 'Password1');
  await button('Sign In').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('No connection to Glimbra');
  await expect.element(page.getByText('Having trouble?')).toHaveAttribute('href', '/support');
});

test('an invitation code opens the dialog in sign-up mode, and must have eight characters', async () => {
  configure({ invitation: true, google: true });
  await open({ initialInvitationCode: 'k7qx2m9' });
  expect(readCode()).toBe('K7QX2M9');
  expect(button('Continue with Google').query()).toBeNull();
  await fill('ada@glimbra.example', 'Password1');
  await page.getByRole('checkbox').click();
  await expect.element(button('Create Account')).toBeDisabled();

  const clipboardData = new DataTransfer();
  clipboardData.setData('text', 'ab-cd 12ef34gh');
  codeBox(3)
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await expect.poll(readCode).toBe('ABCD12EF');
  await expect.element(codeBox(8)).toHaveFocus();
  await userEvent.keyboard('{Backspace}{Backspace}-x{ArrowLeft}{ArrowLeft}q9');
  expect(readCode()).toBe('ABCD1Q9');
  await userEvent.keyboard('z');

  await button('Create Account').click();
  await expect.poll(() => onAuthSuccess.mock.calls).toHaveLength(1);
  expect(service).toHaveBeenCalledWith('/sign-up/email', {
    email: 'ada@glimbra.example',
    password: 'Password1',
    name: expect.stringMatching(/^[A-Z][a-z]+_[A-Z][a-z]+_\d{1,3}$/),
    invitationCode: 'ABCD1Q9Z',
  });
});

test('asks the user to verify the e-mail address of a new account, until the dialog closes', async () => {
  configure({ autoVerify: false });
  await open({ initialMode: 'signup' });
  await fill('ada@glimbra.example', 'short');
  await expect.element(page.getByText('Password must contain at least one number')).toBeVisible();
  await page.getByRole('checkbox').click();
  await button('Create Account').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Password does not meet requirements');
  await page.getByLabelText('Password', { exact: true }).fill('Password1');
  await button('Create Account').click();
  await expect.element(page.getByText("We've sent a verification link to")).toBeVisible();
  expect(onAuthSuccess).not.toHaveBeenCalled();
  await button('Close').click();
  expect([onAuthSuccess.mock.calls.length, onOpenChange.mock.calls]).toEqual([1, [[false]]]);
});

const REFUSED = () => Response.json({ message: 'Invalid email or password' }, { status: 401 });

const HANG_UP = (): Response => {
  throw new TypeError('Failed to fetch');
};
const GATEWAY = () => new Response('<h1>Bad gateway</h1>', { status: 502 });
const NO_CONNECTION = 'No connection to Glimbra. Please check your network and try again.';

test.each<[string, () => Response, () => Response, string | null]>([
  ['was created', HANG_UP, () => Response.json(SIGNED_IN), null],
  ['was created, but a gateway reported an error', GATEWAY, () => Response.json(SIGNED_IN), null],
  ['was not created', HANG_UP, REFUSED, NO_CONNECTION],
  ['was not created, and a gateway reported an error', GATEWAY, REFUSED, 'Failed to sign up'],
])(
  'tries to sign in after a lost sign-up response: the account %s',
  async (_, respondToSignUp, respondToSignIn, message) => {
    configure();
    vi.spyOn(console, 'error').mockImplementation(() => {});
    service.mockImplementation((path) => {
      if (path === '/sign-up/email') return respondToSignUp();
      return path === '/sign-in/email' ? respondToSignIn() : Response.json(SIGNED_IN);
    });
    await open({ initialMode: 'signup' });
    await fill('ada@glimbra.example', 'Password1');
    await page.getByRole('checkbox').click();
    await button('Create Account').click();
    if (message) await expect.element(page.getByRole('alert')).toHaveTextContent(message);
    else await expect.poll(() => onAuthSuccess.mock.calls).toHaveLength(1);
    const posts = service.mock.calls.map(([path]) => path).filter((path) => path !== '/session');
    expect(posts).toEqual(['/sign-up/email', '/sign-in/email']);
  },
);

test("a refused sign-up doesn't lead to a sign-in", async () => {
  configure();
  service.mockImplementation(() => Response.json({ message: 'User already exists' }, { status: 409 }));
  await open({ initialMode: 'signup' });
  await fill('ada@glimbra.example', 'Password1');
  await page.getByRole('checkbox').click();
  await button('Create Account').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('User already exists');
  expect(service).toHaveBeenCalledOnce();
});

test('closes when the user signs in in another tab', async () => {
  configure();
  await open();
  useSessionStore.getState().setSession(sampleSession('ada'));
  expect(onOpenChange.mock.calls).toEqual([[false]]);
});

test('sends an e-mail to reset a forgotten password', async () => {
  configure();
  await open();
  await button('Forgot Password?').click();
  await page.getByLabelText('Email').fill('ada@glimbra.example');
  await button('Send Reset Link').click();
  await expect.element(page.getByText('Email sent!')).toBeVisible();
  const redirectTo = `${location.origin}/reset-password`;
  expect(service).toHaveBeenCalledWith('/request-password-reset', { email: 'ada@glimbra.example', redirectTo });
  await button('Back to Sign In').click();
  await expect.element(page.getByText('Welcome back')).toBeVisible();
});

test('shows no error when the user cancels the passkey prompt', async () => {
  configure();
  const onPasskeyCancel = vi.fn();
  service.mockImplementation(() => Response.json({ challenge: 'YWJj' }));
  const getCredential = vi.spyOn(navigator.credentials, 'get');
  getCredential.mockRejectedValueOnce(new DOMException('Not now', 'NotAllowedError'));
  const screen = await open({ onPasskeyCancel });
  await button('Sign in with Passkey').click();
  await expect.poll(() => onPasskeyCancel.mock.calls).toHaveLength(1);
  expect(page.getByRole('alert').query()).toBeNull();

  // Closing the dialog also closes the browser's prompt.
  getCredential.mockImplementationOnce(
    (options) =>
      new Promise((_, reject) => {
        options?.signal?.addEventListener('abort', () => reject(options.signal?.reason));
      }),
  );
  await button('Sign in with Passkey').click();
  await expect.poll(() => getCredential.mock.calls).toHaveLength(2);
  await screen.rerender(dialog({ open: false, onPasskeyCancel }));
  await expect.poll(() => onPasskeyCancel.mock.calls).toHaveLength(2);
});
