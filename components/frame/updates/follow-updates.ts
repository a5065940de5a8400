import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { UpdateStatus } from '@/desktop/shared/updates';

/** Hands over the current status and each new one, in the order in which they come. Gives what ends it. */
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
    () => {}, // the next change will tell
  );
  return () => {
    hasEnded = true;
    stopListening();
  };
}
