// Events that the host sends to the main window's page. They are lost while there is no page.
import type { BridgeEvents } from '@/desktop/shared/bridge';
import type { DesktopPaymentReturn } from '@/desktop/shared/payment';
import type { AuthRevokedNotice } from '@/desktop/shared/status';
import type { ShellPage } from '@/desktop/shell/types';
import { sendToPage } from '../bridge-handlers';
import { type DesktopHost, getMainWindow } from './host';
import { confirmVersion } from './new-version';

/** Never throws. */
export function sendToMainWindow<Channel extends keyof BridgeEvents>(
  host: DesktopHost,
  channel: Channel,
  ...payload: [BridgeEvents[Channel]] extends [undefined] ? [] : [payload: BridgeEvents[Channel]]
): void {
  const page = getMainWindow(host)?.page;
  if (!page || page.isDestroyed) return;
  try {
    sendToPage(page, channel, ...payload);
  } catch {
    // The page has just closed.
  }
}

/** If the page is still loading, `callback` is called afterwards. */
function afterPageLoad(host: DesktopHost, callback: () => void): void {
  const page = getMainWindow(host)?.page;
  if (page?.isLoading) page.once('loaded', callback);
  else callback();
}

export const notifyPaymentReturn = (host: DesktopHost, paymentReturn: DesktopPaymentReturn): void =>
  afterPageLoad(host, () => sendToMainWindow(host, 'desktop:app:payment-return', paymentReturn));

export const notifyOpenAboutRequested = (host: DesktopHost): void =>
  afterPageLoad(host, () => sendToMainWindow(host, 'desktop:app:open-about-requested'));

export function notifyAuthStatusChanged(host: DesktopHost): void {
  if (host.store) sendToMainWindow(host, 'desktop:auth:status-updated', host.store.getStatus(host.localMcpEndpoint));
}

export function notifyAuthRevoked(host: DesktopHost, notice: AuthRevokedNotice): void {
  host.aiJobWebSocket?.closeForAuthChange(notice.message);
  host.pendingAuthRevokedNotice = notice;
  showAuthRevokedNotice(host);
}

/** The service may revoke the sign-in while no window is visible. The notice is kept until one is. */
export function showAuthRevokedNotice(host: DesktopHost): void {
  const notice = host.pendingAuthRevokedNotice;
  if (!notice || !host.isMainPageListening || !getMainWindow(host)?.isVisible) return;
  host.pendingAuthRevokedNotice = null;
  sendToMainWindow(host, 'desktop:auth:revoked', notice);
}

/** Pages request the status once they listen for events. */
export function handleStatusRequest(host: DesktopHost, page: ShellPage): void {
  if (getMainWindow(host)?.page !== page) return;
  host.isMainPageListening = true;
  confirmVersion(host);
  showAuthRevokedNotice(host);
}

/** Returns true once per request. */
export function consumePendingAboutOpenRequest(host: DesktopHost): boolean {
  const isPending = host.hasPendingAboutOpenRequest;
  host.hasPendingAboutOpenRequest = false;
  return isPending;
}

export function consumePendingPaymentReturn(host: DesktopHost): DesktopPaymentReturn | null {
  const pending = host.pendingPaymentReturn;
  host.pendingPaymentReturn = null;
  return pending;
}
