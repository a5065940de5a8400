// Gives the application's pages the bridge object. Runs before a page's first script.
import { connectTransport, runsInApplicationPage } from '@/desktop/shell/page/transport.page';
import { createBridge } from './create-bridge.page';

if (runsInApplicationPage()) {
  Object.defineProperty(window, 'glimbra', { value: createBridge(connectTransport()), enumerable: true });
  markSystemFrame();
}

/** The system draws the frame and buttons of our windows. Style sheets hide those that pages draw themselves. */
function markSystemFrame(): void {
  // This early, the document has no root element yet.
  const observer = new MutationObserver(() => {
    document.documentElement?.setAttribute('data-system-frame', '');
    observer.disconnect();
  });
  observer.observe(document, { childList: true });
}
