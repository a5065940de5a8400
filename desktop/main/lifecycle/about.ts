import type { DesktopHost } from './host';
import { notifyOpenAboutRequested } from './page-notices';
import { openMainWindow } from './windows/main-window';

/** A page that comes too late for the notice asks for the pending request. */
export async function openAboutWindow(host: DesktopHost): Promise<void> {
  host.hasPendingAboutOpenRequest = true;
  await openMainWindow(host);
  notifyOpenAboutRequested(host);
}
