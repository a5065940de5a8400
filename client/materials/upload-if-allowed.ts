/** Stores images and exports in the account for good. Merged layers are sent by `storeSegmentComposite` instead. */
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { type UniversalFetchOptions, universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { isCloudCopyAllowed } from '@/lib/preferences/server-preferences';

interface AccountCopy extends Omit<UniversalFetchOptions, 'method'> {
  readonly expectedNamespace: StorageNamespace;
  /** False for an image that the service made: uploading it needs no permission. */
  readonly isPrivate?: boolean;
}

/**
 * Resolves to null when the user doesn't allow it, and rejects while that can't be determined. The permission is
 * checked last because callers may have spent minutes preparing the upload.
 */
export async function uploadIfAllowed(
  path: '/api/upload' | '/api/history',
  { isPrivate = true, ...request }: AccountCopy,
): Promise<Response | null> {
  const send = async () => {
    if (isPrivate && !(await isCloudCopyAllowed(request.expectedNamespace))) return null;
    return universalFetch(path, { ...request, method: 'POST', isSentOnce: isPrivate });
  };
  const response = await send();
  // With `isSentOnce`, the host renews an expired session, but doesn't repeat the request. Because renewing takes time,
  // the permission is checked again before the second attempt.
  const isRefused = response?.status === 401 || response?.status === 403;
  return isRefused && isPrivate && isDesktopRuntime() ? send() : response;
}
