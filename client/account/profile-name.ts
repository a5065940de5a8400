import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { readFields, readRefusal } from '@/lib/utils/refusal';
import { useSessionStore } from '@/stores/session';
import { refetchSession } from './auth-session';

/** Renames the signed-in user. Resolves to the name as the service stores it. */
export async function updateProfileName(name: string): Promise<string> {
  const response = await universalFetch('/api/user/profile', {
    method: 'PATCH',
    cache: 'no-store',
    headers: { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' },
    body: JSON.stringify({ name }),
  });
  const body = await readFields(response);
  if (!response.ok) throw new Error(readRefusal(body) ?? 'Failed to update profile');
  return (isRecord(body.user) && nonEmptyText(body.user.name)) || name.trim();
}

/** Renames the signed-in user, and shows the new name everywhere at once. */
export async function renameSessionUser(name: string): Promise<void> {
  const userId = useSessionStore.getState().session?.user.id;
  const newName = await updateProfileName(name);
  const { session, setSession } = useSessionStore.getState();
  // Another user may have signed in by now.
  if (!session || session.user.id !== userId) return;
  setSession({ ...session, user: { ...session.user, name: newName } });
  // Keeps the host from giving the old name to the next window. The renaming has succeeded even if this fails.
  refetchSession().catch((error) => console.warn('Failed to refresh the session:', error));
}
