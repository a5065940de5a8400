import { dropOpenWork } from '@/client/account/drop-open-work';
import { type DesktopAuthState, toStorageNamespace } from '@/desktop/shared/status';

const GUEST = 'guest';

/**
 * Keeps the editor's work when the same user signs in again, or when a guest signs in to an account. Drops a user's
 * work when another user or a guest follows. Returns the new owner.
 */
export function dropWorkOfOtherUser(owner: string | null, auth: DesktopAuthState): string | null {
  if (auth.mode === 'unknown') return owner;
  const next = toStorageNamespace(auth);
  if (owner !== null && owner !== GUEST && owner !== next) dropOpenWork();
  return next;
}
