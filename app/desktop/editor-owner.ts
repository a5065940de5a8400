import { dropOpenWork } from '@/client/account/drop-open-work';
import { type DesktopAuthState, toStorageNamespace } from '@/desktop/shared/status';

const GUEST = 'guest';

/**
 * The editor's work outlives the editor, for the same user to go on with after signing in again, and for a guest to
 * take along into an account. Nobody else finds anything of a user's. Gives whose work it is now.
 */
export function leaveWorkToOwner(owner: string | null, auth: DesktopAuthState): string | null {
  if (auth.mode === 'unknown') return owner;
  const next = toStorageNamespace(auth);
  if (owner !== null && owner !== GUEST && owner !== next) dropOpenWork();
  return next;
}
