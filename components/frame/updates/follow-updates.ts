import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { UpdateStatus } from '@/desktop/shared/updates';

/** Reports the current status and each new one in the order of arrival. Returns a function that stops it. */
export function followUpdates(
  onStatus: (status: UpdateStatus) => void,
  onFirstStatus: (status: UpdateStatus) => void = onStatus,
): () => void {
  const updates = getDesktopBridge()?.updates;
  if (!updates) return () => {};
  let hasEnded = false;
  const stopListening = updates.onStatusUpdated(onStatus);
  updates.getStatus().then(
    (status) => {
      if (!hasEnded) onFirstStatus(status);
    },
    () => {}, // the next status update replaces the missing one
  );
  return () => {
    hasEnded = true;
    stopListening();
  };
}
