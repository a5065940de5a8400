import { useEffect, useRef, useState } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopStatus } from '@/desktop/shared/status';
import type { ShellStatus } from './use-desktop-status';

/** Whether the host has a stored session that can be renewed. */
const canRestore = (status: DesktopStatus | null) =>
  status !== null && status.auth.mode === 'unknown' && status.auth.hasDeviceCredential;

/** Has the host renew a stored session, but only once per page. Returns true while the shell has to wait for it. */
export function useDesktopSessionRestore({ status, newestStatus, receiveStatus }: ShellStatus): boolean {
  const request = useRef<Promise<DesktopStatus>>(null);
  const isOver = useRef(false);
  const [isPending, setIsPending] = useState(true);
  const isNeeded = canRestore(status);

  useEffect(() => {
    if (!isNeeded) {
      if (!request.current) return;
      isOver.current = true;
      return setIsPending(false);
    }
    const bridge = getDesktopBridge();
    if (!bridge || isOver.current) return;
    let isUnmounted = false;
    request.current ??= bridge.app.restoreSession();
    request.current.then(
      (restoredStatus) => {
        if (isUnmounted) return;
        if (canRestore(newestStatus.current)) receiveStatus(restoredStatus);
        setIsPending(false);
      },
      (error) => {
        if (isUnmounted) return;
        console.warn('[DesktopShell] Failed to restore Desktop session:', error);
        setIsPending(false);
      },
    );
    return () => {
      isUnmounted = true;
    };
  }, [isNeeded, newestStatus, receiveStatus]);

  return isNeeded && isPending;
}
