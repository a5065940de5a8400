/** Signs the user out, or deletes the account. */
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import { toText } from '@/lib/utils/records';
import { getSessionUserId, useSessionStore } from '@/stores/session';
import { clearPopupStatesOnLogout } from '../onboarding/popup-manager';
import { deleteNotes } from '../page/notes';
import { requestAccount } from './account-request';
import { authClient } from './auth-client';
import { changeSharedSession } from './change-shared-session';
import { dispatchUserSignOut } from './sign-out-event';

/** Signs out on this device. In the desktop application, this works without the service. */
export async function signOutHere(): Promise<void> {
  const bridge = getDesktopBridge();
  if (!bridge) return signOutOfBrowser();
  dispatchUserSignOut();
  clearPopupStatesOnLogout();
  await bridge.app.signOut();
}

/** If the service refuses, all open work is kept. Otherwise `followSharedSession` drops it. */
async function signOutOfBrowser(): Promise<void> {
  const { error } = await authClient.signOut();
  if (error) throw new Error(error.message);
  useSessionStore.getState().setSession(null);
}

const DELETION_FAILURE = 'An error occurred while deleting your account.';

async function requestDeletion(): Promise<void> {
  const body = await requestAccount('/api/user/delete', { method: 'DELETE', failure: DELETION_FAILURE });
  if (!body) throw new Error(DELETION_FAILURE);
  if (body.error) throw new Error(toText(body.error) || DELETION_FAILURE, { cause: 200 });
}

/** Whether the account was deleted and only the response was lost. The session has then ended with the account. */
async function isAccountGone(failure: unknown): Promise<boolean> {
  const status = failure instanceof Error && typeof failure.cause === 'number' ? failure.cause : null;
  // In the desktop application, the host has already checked this.
  if (isDesktopRuntime() || (status !== null && status < 500)) return false;
  // universalFetch() would hold back a refused request until the user has signed in again.
  const response = await fetch('/api/user/preferences').catch(() => null);
  return response?.status === 401;
}

/** Deletes the account for good, with its data in the service and on this device. The host also ends its sign-in. */
export async function deleteAccount(): Promise<void> {
  const userId = getSessionUserId();
  try {
    await requestDeletion();
  } catch (error) {
    if (!(await isAccountGone(error))) throw error;
  }
  await changeSharedSession(async () => undefined); // the service has already ended the session
  if (userId) await deleteNotes(userId).catch((error) => console.warn('Failed to delete the account’s notes:', error));
  if (isDesktopRuntime()) return; // the host deletes its data itself
  useSessionStore.getState().setSession(null);
  const { deleteAccountData } = await import('../page-db/delete-account-data');
  await deleteAccountData(userId).catch((error) =>
    console.warn('Failed to delete the account’s data in this browser:', error),
  );
}
