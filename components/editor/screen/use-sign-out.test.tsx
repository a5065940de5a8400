import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useAccountExit } from '@/components/account/settings/use-account-exit';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useUiStore } from '@/stores/ui';
import { useUnsavedWork } from '@/stores/unsaved-work';
import { useSignOut } from './use-sign-out';

const isAsked = () => useUiStore.getState().dialogs.signOutConfirm;

beforeEach(() => useUiStore.setState(useUiStore.getInitialState()));
afterEach(() => vi.restoreAllMocks());

test.each([
  ['the menu', () => useSignOut().requestSignOut],
  ['the settings', () => useAccountExit(true, () => {}).requestSignOut],
])(
  'in the web edition, signing out from %s asks before unsaved work is lost, even work on a local image',
  async (_, useRequest) => {
    const ask = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('', { status: 503 }));
    const { result: request } = await renderHook(useRequest, { wrapper: TestLanguage });
    const work = await renderHook(() => useUnsavedWork(true, async () => true));
    await request.current();
    expect([isAsked(), ask.mock.calls.length]).toEqual([true, 0]);

    await work.unmount();
    useUiStore.getState().closeAllDialogs();
    await request.current();
    await expect.poll(() => ask.mock.calls.length).toBe(1);
    expect(isAsked()).toBe(false);
  },
);
