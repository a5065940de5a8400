/** Keeps a page in an ordinary browser in sync with the session, which all tabs share and any tab can change. */
import { guardPageRequests } from '@/desktop/bridge/universal-fetch.page';
import { getSessionUserId, hasSessionEnded, onSessionUserLeave, waitForUserReturn } from '@/stores/session';
import { clearPopupStatesOnLogout } from '../onboarding/popup-manager';
import { captureAccount } from './account-scope';
import { forgetSession, refetchSession } from './auth-session';
import { isSharingDenied, openSessionChannel, PAGE_ID, SESSION_LOCK, SESSION_STARTED } from './change-shared-session';
import { dropOpenWork } from './drop-open-work';
import { dispatchUserSignOut } from './sign-out-event';

/** Loads the session now and after each change. Returns a function that ends this. */
export function followSharedSession(): () => void {
  const end = new AbortController();
  const { signal } = end;
  let release: (() => void) | null = null;
  const letGo = () => {
    release?.();
    release = null;
  };
  const learn = async () => {
    if (!release) return; // the session is being changed
    await refetchSession().catch(warn);
  };
  let learning: Promise<void> | null = null;
  /** Loads the session after a refused request, because the refusal doesn't prove that the session has ended. */
  const learnOfEnd = async () => {
    if (!getSessionUserId() || hasSessionEnded()) return;
    learning ??= learn().finally(() => {
      learning = null;
    });
    await learning;
  };
  const hold = async () => {
    const { promise, resolve } = Promise.withResolvers<void>();
    release = resolve;
    // A change may have been announced before this page held the lock.
    if (await isChangeWaiting()) letGo();
    else void learn();
    await promise;
  };
  const work = async () => {
    while (!signal.aborted) {
      try {
        await navigator.locks.request(SESSION_LOCK, { mode: 'shared', signal }, hold);
      } catch (error) {
        if (signal.aborted) return;
        if (isSharingDenied(error)) return void refetchSession().catch(warn);
        if (!(error instanceof DOMException) || error.name !== 'AbortError') throw error;
        // This page hung, so another one has stolen the lock.
        console.warn('The session was changed meanwhile:', error);
        letGo();
        forgetSession();
      }
    }
  };

  const channel = openSessionChannel();
  channel?.addEventListener('message', ({ data }) => {
    if (data === SESSION_STARTED) return void learn();
    if (data !== PAGE_ID) forgetSession();
    letGo();
  });
  // Sessions can also run out, or be started by other pages of the site.
  window.addEventListener('focus', learn, { signal });
  window.addEventListener('online', learn, { signal });
  const stopWatchingUser = onSessionUserLeave(dropAccount);
  guardPageRequests({
    getNamespace: () => captureAccount().expectedNamespace,
    hasEnded: hasSessionEnded,
    onUnauthorized: learnOfEnd,
    waitForReturn: waitForUserReturn,
  });
  void work();
  return () => {
    end.abort();
    channel?.close();
    stopWatchingUser();
    guardPageRequests(null);
    letGo();
  };
}

const warn = (error: unknown) => console.warn('Failed to load the session:', error);

async function isChangeWaiting(): Promise<boolean> {
  const { pending = [] } = await navigator.locks.query();
  return pending.some(({ name, mode }) => name === SESSION_LOCK && mode === 'exclusive');
}

function dropAccount(): void {
  dispatchUserSignOut();
  clearPopupStatesOnLogout();
  dropOpenWork();
}
