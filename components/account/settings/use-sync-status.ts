import { useEffect, useState } from 'react';
import { desktopCloudSyncManager } from '@/client/sync/cloud-sync-manager';
import { createSyncProgress } from '@/client/sync/sync-progress';

export function useSyncStatus() {
  const [progress, setProgress] = useState(() => createSyncProgress('idle'));
  const [isLoading, setLoading] = useState(true);
  const [canSync, setCanSync] = useState(false);

  useEffect(() => {
    let isCurrent = true;
    /** Set once the manager has reported a state, which is newer than the one requested at the start. */
    let hasUpdate = false;
    const load = async () => {
      const [state, eligibility] = await Promise.all([
        desktopCloudSyncManager.getState(),
        desktopCloudSyncManager.checkEligibility(),
      ]);
      if (!isCurrent) return;
      if (!hasUpdate) setProgress(state);
      setCanSync(eligibility.canSync);
    };
    load()
      .catch((error) => console.warn('Failed to read the progress of the cloud sync:', error))
      .finally(() => setLoading(false));
    const unsubscribe = desktopCloudSyncManager.subscribe(({ state, eligibility }) => {
      hasUpdate = true;
      setProgress(state);
      if (eligibility) setCanSync(eligibility.canSync);
    });
    return () => {
      isCurrent = false;
      unsubscribe();
    };
  }, []);

  return { progress, isLoading, canSync };
}
