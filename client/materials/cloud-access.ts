/** Whether images may be uploaded to the cloud account: the user is signed in, and the settings allow it. */
import { useEffect, useState } from 'react';
import { isCloudSyncAllowed } from '@/lib/preferences/privacy-flags';
import { getSessionUserId, useIsSignedIn } from '@/stores/session';

export function canSyncToCloud(): boolean {
  return getSessionUserId() !== null && isCloudSyncAllowed();
}

export function useCanSyncToCloud(): boolean {
  const isSignedIn = useIsSignedIn();
  const [isAllowed, setIsAllowed] = useState(isCloudSyncAllowed);
  useEffect(() => {
    const read = () => setIsAllowed(isCloudSyncAllowed());
    read();
    window.addEventListener('privacy-settings-changed', read);
    return () => window.removeEventListener('privacy-settings-changed', read);
  }, []);
  return isSignedIn && isAllowed;
}
