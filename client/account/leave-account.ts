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

/** For good, with all that the service keeps. This device is still signed in afterwards. */
export async function deleteAccount(): Promise<void> {
  const userId = getSessionUserId();
  const answer = await requestAccount('/api/user/delete', { method: 'DELETE', failure: DELETION_FAILURE });
  if (!answer || answer.error) throw new Error(toText(answer?.error) || DELETION_FAILURE);
  await changeSharedSession(async () => undefined); // The service has ended it.
  if (userId) await forgetNotes(userId).catch((error) => console.warn('Failed to clear the notes:', error));
  if (isDesktopRuntime()) return; // whose host clears up
  useSessionStore.getState().setSession(null);
  const { forgetAccountData } = await import('../page-db/forget-account');
  await forgetAccountData(userId).catch((error) => console.warn('Failed to clear the account:', error));
}
