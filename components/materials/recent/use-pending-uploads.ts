import { useEffect } from 'react';
import { scheduleAfterPageSettled } from '@/client/page/settled';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/** Where there is no host, the strip sees to it that images and exports reach the account whose upload has failed. */
export function usePendingUploads(userId: string | null, canSyncToCloud: boolean): void {
  useEffect(() => {
    if (isDesktopRuntime() || !userId || !canSyncToCloud) return;
    let stop = () => {};
    const start = async () => {
      const uploads = await import('@/client/page-db/pending-uploads');
      if (isEnded) return;
      stop = uploads.stopPendingUploadProcessor;
      await uploads.checkAndProcessPendingUploads(userId);
      await (await import('@/client/page-db/pending-exports')).sendPendingExports(userId);
    };
    let isEnded = false;
    const cancel = scheduleAfterPageSettled(() => {
      start().catch((error) => console.error('[PendingUploadProcessor] Upload error:', error));
    });
    return () => {
      isEnded = true;
      cancel();
      stop();
    };
  }, [userId, canSyncToCloud]);
}
