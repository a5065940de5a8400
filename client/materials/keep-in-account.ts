/** The one door by which pictures and exports go into the account, to stay there. */
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { type UniversalFetchOptions, universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { mayCopyToCloud } from '@/lib/preferences/server-preferences';

interface AccountCopy extends Omit<UniversalFetchOptions, 'method'> {
  readonly expectedNamespace: StorageNamespace;
  /** False for an image that the service has made: it asks for no permission. */
  readonly isPrivate?: boolean;
}

/**
 * Null when the user doesn't allow it; fails while nobody can say whether they do. Whoever calls may have prepared the
 * copy for minutes, so this is asked last.
 */
export async function keepInAccount(
  address: '/api/upload' | '/api/history',
  { isPrivate = true, ...request }: AccountCopy,
): Promise<Response | null> {
  const send = async () => {
    if (isPrivate && !(await mayCopyToCloud(request.expectedNamespace))) return null;
    return universalFetch(address, { ...request, method: 'POST', isSentOnce: isPrivate });
  };
  const answer = await send();
  // To renew a session takes the host its time, too.
  const isRefused = answer?.status === 401 || answer?.status === 403;
  return isRefused && isPrivate && isDesktopRuntime() ? send() : answer;
}
