/** What the shell does with the host's status, apart from choosing a screen. */
import { useEffect, useLayoutEffect, useMemo } from 'react';
import { saveForNextPage, takeFromPreviousPage } from '@/client/page/next-page';
import { desktopCloudSyncManager } from '@/client/sync/cloud-sync-manager';
import { syncInBackground } from '@/client/sync/sync-in-background';
import { desktopStatusToSession } from '@/components/account';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { AuthRevokedNotice, DesktopStatus } from '@/desktop/shared/status';
import { isRecord, toText } from '@/lib/utils/records';
import { type PageSession, useSessionStore } from '@/stores/session';
import { toast } from '@/stores/toast';

const PREWARM_DELAY_MS = { guest: 700, unknown: 200 } as const;

/** Call this before a new status is rendered, or a screen that opens with it would take the user for a guest. */
export function storePageSession(status: DesktopStatus): void {
  const { setSession, setPending, setInitialized } = useSessionStore.getState();
  setSession(desktopStatusToSession(status));
  setPending(false);
  setInitialized();
}

/** Returns the same object until the user changes. */
export function usePageSession(status: DesktopStatus | null): PageSession | null {
  const mode = status?.auth.mode ?? 'unknown';
  const { id, name = null, email = null } = status?.auth.user ?? {};
  return useMemo(
    () => desktopStatusToSession({ auth: { mode, user: id ? { id, name, email } : null } }),
    [mode, id, name, email],
  );
}

/** Has the host prepare the next sign-in, so that the browser opens faster after the click. */
export function useSignInPrewarm(status: DesktopStatus | null): void {
  useEffect(() => {
    const bridge = getDesktopBridge();
    if (!bridge || !status || status.auth.mode === 'signed-in') return;
    const timer = setTimeout(() => {
      bridge.app.prewarmSignIn().catch((error) => console.warn('[DesktopShell] Failed to prewarm sign in:', error));
    }, PREWARM_DELAY_MS[status.auth.mode]);
    return () => clearTimeout(timer);
  }, [status]);
}

/** Syncs after each sign-in and whenever the connection returns: by then, the sync may have stopped retrying. */
export function useAutomaticSync(status: DesktopStatus | null): void {
  const isSignedIn = status?.auth.mode === 'signed-in';
  const userId = status?.auth.user?.id;
  useEffect(() => {
    if (!isSignedIn) return;
    desktopCloudSyncManager.startStartupSync(userId || 'signed-in');
    window.addEventListener('online', syncUnlessPaused);
    return () => window.removeEventListener('online', syncUnlessPaused);
  }, [isSignedIn, userId]);
}

/** Users pause the sync on slow or metered connections, which are often lost for a moment. */
async function syncUnlessPaused(): Promise<void> {
  const { phase } = await desktopCloudSyncManager.getState();
  if (phase !== 'paused') syncInBackground();
}

/** Handles a sign-out of this device by the service. The host has already sent the new status. */
export function useAuthRevocation(notify: (notice: AuthRevokedNotice) => void = showSignOut): void {
  useEffect(
    () =>
      getDesktopBridge()?.app.onAuthRevoked((notice) => {
        useSessionStore.getState().clearSession();
        desktopCloudSyncManager
          .pause()
          .catch((error) => console.warn('[DesktopShell] Failed to pause Desktop cloud sync:', error));
        notify(notice);
      }),
    [notify],
  );
}

const showSignOut = ({ title, message }: AuthRevokedNotice): void => {
  toast({ title, description: message, variant: 'destructive' });
};

/** Leaves the notice to the next page because the agent's page closes on sign-out, along with its toasts. */
export const saveSignOutNotice = (notice: AuthRevokedNotice): void => saveForNextPage('sign-out', notice);

export function useSavedSignOutNotice(): void {
  useEffect(() => {
    const notice = takeFromPreviousPage('sign-out');
    if (isRecord(notice)) showSignOut({ title: toText(notice.title), message: toText(notice.message) });
  }, []);
}

/** Marks the page as a desktop window for the style sheets, and keeps it from scrolling. */
export function useDesktopDocument(): void {
  useLayoutEffect(() => {
    const { documentElement: root, body } = document;
    const { overflow, overscrollBehavior } = body.style;
    const mark = root.getAttribute('data-glimbra-desktop');
    root.setAttribute('data-glimbra-desktop', 'true');
    Object.assign(body.style, { overflow: 'hidden', overscrollBehavior: 'none' });
    return () => {
      Object.assign(body.style, { overflow, overscrollBehavior });
      if (mark === null) root.removeAttribute('data-glimbra-desktop');
      else root.setAttribute('data-glimbra-desktop', mark);
    };
  }, []);
}
