// Notices when a page no longer answers, and when it does again.
import { BrowserEnded, type DevToolsSession } from './devtools';

const PAUSE_MS = 3000;
const PATIENCE_MS = 7000;

interface HeartbeatListeners {
  readonly onSilent: () => void;
  readonly onBack: () => void;
}

/** Goes on for as long as the page's engine lives. */
export function watchHeartbeat(page: DevToolsSession, { onSilent, onBack }: HeartbeatListeners): void {
  let isAskingUser = false; // which holds a page up, too
  page.on('Page.javascriptDialogOpening', () => {
    isAskingUser = true;
  });
  page.on('Page.javascriptDialogClosed', () => {
    isAskingUser = false;
  });

  const beat = async () => {
    let isAnswered = false;
    let isSilent = false;
    const patience = setTimeout(() => {
      // The host may have been busy itself: what has arrived meanwhile comes first.
      setImmediate(() => {
        isSilent = !isAnswered && !isAskingUser;
        if (isSilent) onSilent();
      });
    }, PATIENCE_MS).unref();
    // A page that is leaving or has crashed can't answer. The next one may.
    const failure = await page.send('Runtime.evaluate', { expression: '1' }).catch((error: unknown) => error);
    isAnswered = true;
    clearTimeout(patience);
    if (failure instanceof BrowserEnded) return;
    if (isSilent) onBack();
    setTimeout(beat, PAUSE_MS).unref();
  };
  beat();
}
