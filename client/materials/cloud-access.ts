/** Whether the editor may put the user's images into the cloud account: signed in, and not forbidden in the settings. */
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
