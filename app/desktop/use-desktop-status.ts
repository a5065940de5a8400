import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopStatus } from '@/desktop/shared/status';
import { dropWorkOfOtherUser } from './editor-owner';
import { storePageSession } from './shell-services';

/** Delays between attempts. The host may still be starting. */
const RETRY_DELAYS_MS = [120, 300, 480, 660, 840];

export interface ShellStatus {
  readonly status: DesktopStatus | null;
  /** The latest status, even if it hasn't been rendered yet. */
  readonly newestStatus: RefObject<DesktopStatus | null>;
  /** If this is false while `status` is null, the host has failed to provide one. */
  readonly isLoading: boolean;
  /** Has to be called with every status from the host. The latest one applies. */
  readonly receiveStatus: (status: DesktopStatus) => void;
}

export function useDesktopStatus(): ShellStatus {
  const [status, setStatus] = useState<DesktopStatus | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const newestStatus = useRef<DesktopStatus | null>(null);
  const editorOwner = useRef<string | null>(null);

  const receiveStatus = useCallback((next: DesktopStatus) => {
    editorOwner.current = dropWorkOfOtherUser(editorOwner.current, next.auth);
    newestStatus.current = next;
    storePageSession(next);
    setStatus(next);
    setIsLoading(false);
  }, []);

  useEffect(() => {
    const bridge = getDesktopBridge();
    if (!bridge) return setIsLoading(false);
    const abortController = new AbortController();
    const stopListening = bridge.app.onStatusUpdated(receiveStatus);
    requestStatus(bridge, abortController.signal).then(
      (currentStatus) => {
        if (!abortController.signal.aborted) receiveStatus(currentStatus);
      },
      (error) => {
        if (abortController.signal.aborted) return;
        console.warn('[DesktopShell] Failed to load Desktop status:', error);
        setIsLoading(false);
      },
    );
    return () => {
      abortController.abort();
      stopListening();
    };
  }, [receiveStatus]);

  return { status, newestStatus, isLoading, receiveStatus };
}

async function requestStatus({ app }: DesktopBridge, signal: AbortSignal): Promise<DesktopStatus> {
  for (const delay of RETRY_DELAYS_MS) {
    try {
      return await app.getStatus();
    } catch {
      await wait(delay, signal);
    }
  }
  return app.getStatus();
}

function wait(milliseconds: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const timer = setTimeout(resolve, milliseconds);
    signal.addEventListener('abort', () => {
      clearTimeout(timer);
      reject(signal.reason);
    });
  });
}
