/** The ways out of an account. */
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import { toText } from '@/lib/utils/records';
import { getSessionUserId, useSessionStore } from '@/stores/session';
import { clearPopupStatesOnLogout } from '../onboarding/popup-manager';
import { forgetNotes } from '../page/notes';
import { requestAccount } from './account-request';
import { authClient } from './auth-client';
import { changeSharedSession } from './change-shared-session';
import { dispatchUserSignOut } from './sign-out-event';

/** Signs out on this device. The desktop's host needs no service for it. */
export async function signOutHere(): Promise<void> {
  const bridge = getDesktopBridge();
  if (!bridge) return signOutOfBrowser();
  dispatchUserSignOut();
  clearPopupStatesOnLogout();
  await bridge.app.signOut();
}

/** Whom the service doesn't let go keeps all that is open. `followSharedSession` ends it for those who have left. */
async function signOutOfBrowser(): Promise<void> {
  const { error } = await authClient.signOut();
  if (error) throw new Error(error.message);
  useSessionStore.getState().setSession(null);
}

const DELETION_FAILURE = 'An error occurred while deleting your account.';

async function requestDeletion(): Promise<void> {
  const answer = await requestAccount('/api/user/delete', { method: 'DELETE', failure: DELETION_FAILURE });
  if (!answer) throw new Error(DELETION_FAILURE);
  if (answer.error) throw new Error(toText(answer.error) || DELETION_FAILURE, { cause: 200 });
}

/** Of the deletion, only the answer may have been lost: then the session has ended with the account. */
async function isAccountGone(failure: unknown): Promise<boolean> {
  const status = failure instanceof Error && typeof failure.cause === 'number' ? failure.cause : null;
  // A host has made sure by itself.
  if (isDesktopRuntime() || (status !== null && status < 500)) return false;
  // Not by the usual road, on which a refused question waits for the user's return.
  const answer = await fetch('/api/user/preferences').catch(() => null);
  return answer?.status === 401;
}

/** For good, with all that the service and this device keep. The host has ended its sign-in by then. */
export async function deleteAccount(): Promise<void> {
  const userId = getSessionUserId();
  try {
    await requestDeletion();
  } catch (error) {
    if (!(await isAccountGone(error))) throw error;
  }
  await changeSharedSession(async () => undefined); // The service has ended it.
  if (userId) await forgetNotes(userId).catch((error) => console.warn('Failed to clear the notes:', error));
  if (isDesktopRuntime()) return; // whose host clears up
  useSessionStore.getState().setSession(null);
  const { forgetAccountData } = await import('../page-db/forget-account');
  await forgetAccountData(userId).catch((error) => console.warn('Failed to clear the account:', error));
}
