import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { refetchSession } from '@/client/account/auth-session';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useSessionStore } from '@/stores/session';
import { useUiStore } from '@/stores/ui';
import { useEditorAccount } from './use-editor-account';
import { Welcome } from './Welcome';

const Greeting = () => <Welcome account={useEditorAccount(null)} />;
const isGreeted = () => useUiStore.getState().dialogs.welcome;

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  useUiStore.setState(useUiStore.getInitialState());
  useSessionStore.getState().reset();
});
afterEach(() => vi.restoreAllMocks());

test.each([
  ['a guest', null, true],
  ['a signed-in user', { user: { id: 'ada' }, session: {} }, false],
])('shows no welcome dialog while the service fails, and recognises %s afterwards', async (_, body, greeted) => {
  const ask = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('', { status: 503 }));
  await render(<Greeting />, { wrapper: TestLanguage });
  await refetchSession();
  await expect.poll(() => useSessionStore.getState().hasInitialized).toBe(true);
  expect(isGreeted()).toBe(false);

  ask.mockImplementation(async () => Response.json(body));
  await refetchSession();
  await expect.poll(isGreeted).toBe(greeted);
  if (greeted) await page.getByRole('dialog').getByRole('button').first().findElement();
});
