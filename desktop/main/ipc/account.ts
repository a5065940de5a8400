// Signing in and out. Each change returns the new status, and also sends it to the page as an event.
import type { SignInOptions } from '@/desktop/shared/channels';
import type { DesktopStatus } from '@/desktop/shared/status';
import type { ShellPage } from '@/desktop/shell/types';
import { isRecord } from '@/lib/utils/records';
import { type HostBridge, sendToPage } from '../bridge-handlers';
import type { DesktopIpcOptions } from './options';

export function registerAccountHandlers(
  bridge: HostBridge,
  { store, getLocalMcpEndpoint, onStatusRequest, remoteApi, aiJobWebSocket }: DesktopIpcOptions,
): void {
  const getStatus = (): DesktopStatus => store.getStatus(getLocalMcpEndpoint());
  const sendStatusUpdate = (page: ShellPage): DesktopStatus => {
    const status = getStatus();
    if (!page.isDestroyed) sendToPage(page, 'desktop:auth:status-updated', status);
    return status;
  };

  bridge.handle('desktop:status', (_, { page }) => {
    onStatusRequest(page);
    return getStatus();
  });
  bridge.handle('desktop:auth:continue-as-guest', (_, { page }) => {
    remoteApi.cancelBrowserSignIn('continue-as-guest');
    remoteApi.stopAuthMaintenance();
    aiJobWebSocket.closeForAuthChange('Desktop account is in guest mode');
    store.continueAsGuest();
    return sendStatusUpdate(page);
  });
  bridge.handle('desktop:auth:restore-session', async (_, { page }) => {
    await remoteApi.restoreSession();
    return sendStatusUpdate(page);
  });
  bridge.handle('desktop:auth:prewarm-sign-in', () => remoteApi.prewarmSignIn());
  bridge.handle(
    'desktop:auth:sign-in-with-glimbra',
    async (options, { page }) => {
      await remoteApi.signInWithBrowser({
        ...options,
        onComplete: () => {
          const status = sendStatusUpdate(page);
          if (!page.isDestroyed) sendToPage(page, 'desktop:auth:sign-in-completed', status);
        },
        onError: (error) => {
          const message = error instanceof Error ? error.message : 'Desktop browser sign in failed';
          if (!page.isDestroyed) sendToPage(page, 'desktop:auth:sign-in-failed', message);
          sendStatusUpdate(page);
        },
      });
      return sendStatusUpdate(page);
    },
    normalizeSignInOptions,
  );
  bridge.handle('desktop:auth:sign-out', async (_, { page }) => {
    aiJobWebSocket.closeForAuthChange('Desktop account signed out');
    await remoteApi.signOut();
    return sendStatusUpdate(page);
  });
}

function normalizeSignInOptions(payload: unknown): SignInOptions {
  if (!isRecord(payload)) return {};
  return { initialMode: payload.initialMode === 'signup' ? 'signup' : 'signin' };
}
