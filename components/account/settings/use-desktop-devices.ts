import { useCallback, useEffect, useRef, useState } from 'react';
import { type DesktopDeviceRecord, listDesktopDevices, revokeDesktopDevice } from '@/client/account/desktop-devices';
import { useStableCallback } from '@/components/ui';
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { useIsSignedIn } from '@/stores/session';
import { toast } from '@/stores/toast';
import { useFailureText } from './use-failure-text';

interface DesktopDevicesOptions {
  readonly isOpen: boolean;
  /** The list is loaded each time it is shown. */
  readonly isShown: boolean;
  readonly signOut: () => Promise<void>;
}

export function useDesktopDevices({ isOpen, isShown, signOut }: DesktopDevicesOptions) {
  const texts = useLanguage().t.userSettings.security.desktopDevices;
  const describeFailure = useFailureText();
  const isSignedIn = useIsSignedIn();
  const { currentId, refreshCurrentId } = useCurrentDeviceId(isOpen);
  const [devices, setDevices] = useState<readonly DesktopDeviceRecord[]>([]);
  const [isLoading, setLoading] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [revokingId, setRevokingId] = useState<string | null>(null);
  const lastLoad = useRef<AbortController | null>(null);

  const showFailure = useStableCallback((title: string, error: unknown) =>
    toast({ variant: 'destructive', title, description: describeFailure(error, texts.tryAgain) }),
  );

  const load = useStableCallback(async () => {
    lastLoad.current?.abort(); // its response would be stale
    if (!isSignedIn) return setDevices([]);
    lastLoad.current = new AbortController();
    const { signal } = lastLoad.current;
    setLoading(true);
    setFailed(false);
    try {
      await refreshCurrentId();
      const list = await listDesktopDevices(signal);
      if (signal.aborted) return;
      setDevices(list);
    } catch (error) {
      if (signal.aborted) return;
      console.error('Failed to load Desktop devices:', error);
      setFailed(true);
      showFailure(texts.loadFailed, error);
    }
    setLoading(false);
  });

  useEffect(() => {
    if (!isShown) return;
    void load();
    return () => lastLoad.current?.abort();
  }, [isShown, isSignedIn, load]);

  const revoke = async (deviceId: string) => {
    const isCurrent = deviceId === currentId;
    setRevokingId(deviceId);
    try {
      await revokeDesktopDevice(deviceId, texts.revokeFailed);
      const description = isCurrent ? texts.revokedCurrentDescription : texts.revokedOtherDescription;
      toast({ variant: 'success', title: texts.revokedToast, description });
      if (isCurrent && isDesktopRuntime()) await signOut();
      else await load();
    } catch (error) {
      console.error('Failed to revoke Desktop device:', error);
      showFailure(texts.revokeFailed, error);
    } finally {
      setRevokingId((id) => (id === deviceId ? null : id));
    }
  };

  return { devices, currentId, isLoading, hasFailed, revokingId, load, revoke };
}

export type DesktopDevices = ReturnType<typeof useDesktopDevices>;

/** The id is null outside the desktop application. */
function useCurrentDeviceId(isOpen: boolean) {
  const [currentId, setCurrentId] = useState<string | null>(null);
  useEffect(() => {
    if (!isOpen) return;
    return getDesktopBridge()?.app.onStatusUpdated(({ auth }) => setCurrentId(auth.deviceId));
  }, [isOpen]);
  const refreshCurrentId = useCallback(async () => {
    try {
      const status = await getDesktopBridge()?.app.getStatus();
      setCurrentId(status?.auth.deviceId ?? null);
    } catch (error) {
      console.warn('Failed to load Desktop status:', error);
      setCurrentId(null);
    }
  }, []);
  return { currentId, refreshCurrentId };
}
