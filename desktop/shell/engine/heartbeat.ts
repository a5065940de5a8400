// Reports when a page stops responding, and when it responds again.
import { BrowserEnded, type DevToolsSession } from './devtools';

const INTERVAL_MS = 3000;
const RESPONSE_TIMEOUT_MS = 7000;

interface HeartbeatListeners {
  readonly onUnresponsive: () => void;
  readonly onResponsive: () => void;
}

/** Runs until the page's engine exits. */
export function watchHeartbeat(page: DevToolsSession, { onUnresponsive, onResponsive }: HeartbeatListeners): void {
  let hasOpenDialog = false; // a dialog also blocks the page
  page.on('Page.javascriptDialogOpening', () => {
    hasOpenDialog = true;
  });
  page.on('Page.javascriptDialogClosed', () => {
    hasOpenDialog = false;
  });

  const beat = async () => {
    let hasResponded = false;
    let isUnresponsive = false;
    const timer = setTimeout(() => {
      // If the host itself was busy, the response may already have arrived: let it be processed first.
      setImmediate(() => {
        isUnresponsive = !hasResponded && !hasOpenDialog;
        if (isUnresponsive) onUnresponsive();
      });
    }, RESPONSE_TIMEOUT_MS).unref();
    // A page that is being left or has crashed can't respond. The next page may, so continue.
    const failure = await page.send('Runtime.evaluate', { expression: '1' }).catch((error: unknown) => error);
    hasResponded = true;
    clearTimeout(timer);
    if (failure instanceof BrowserEnded) return;
    if (isUnresponsive) onResponsive();
    setTimeout(beat, INTERVAL_MS).unref();
  };
  beat();
}
