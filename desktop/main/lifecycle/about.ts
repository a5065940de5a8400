import type { DesktopHost } from './host';
import { notifyOpenAboutRequested } from './page-notices';
import { openMainWindow } from './windows/main-window';

/** If the page misses the event, it fetches the pending request later. */
export async function openAboutWindow(host: DesktopHost): Promise<void> {
  host.hasPendingAboutOpenRequest = true;
  await openMainWindow(host);
  notifyOpenAboutRequested(host);
}
