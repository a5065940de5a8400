import { useEffect } from 'react';
import { scheduleAfterPageSettled } from '@/client/page/settled';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/** Without a host, retries the failed uploads of images and exports to the account. */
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
