// Reports when a page stops responding, and when it responds again.
import { BrowserEnded, type DevToolsSession } from './devtools';

const PAUSE_MS = 3000;
const PATIENCE_MS = 7000;

interface HeartbeatListeners {
  readonly onUnresponsive: () => void;
  readonly onResponsive: () => void;
}

/** Runs until the page's engine exits. */
export function watchHeartbeat(page: DevToolsSession, { onUnresponsive, onResponsive }: HeartbeatListeners): void {
  let isAskingUser = false; // a dialog also blocks the page
  page.on('Page.javascriptDialogOpening', () => {
    isAskingUser = true;
  });
  page.on('Page.javascriptDialogClosed', () => {
    isAskingUser = false;
  });

  const beat = async () => {
    let isAnswered = false;
    let isUnresponsive = false;
    const patience = setTimeout(() => {
      // If the host itself was busy, the response may already have arrived: let it be processed first.
      setImmediate(() => {
        isUnresponsive = !isAnswered && !isAskingUser;
        if (isUnresponsive) onUnresponsive();
      });
    }, PATIENCE_MS).unref();
    // A page that is being left or has crashed can't respond. The next page may, so continue.
    const failure = await page.send('Runtime.evaluate', { expression: '1' }).catch((error: unknown) => error);
    isAnswered = true;
    clearTimeout(patience);
    if (failure instanceof BrowserEnded) return;
    if (isUnresponsive) onResponsive();
    setTimeout(beat, PAUSE_MS).unref();
  };
  beat();
}
