// Notices when a page no longer answers, and when it does again.

import type { Unsubscribe } from '../types';
import type { DevToolsSession } from './devtools';

const PAUSE_MS = 3000;
const PATIENCE_MS = 7000;

export interface HeartbeatListeners {
  readonly onSilent: () => void;
  readonly onBack: () => void;
}

export function watchHeartbeat(page: DevToolsSession, { onSilent, onBack }: HeartbeatListeners): Unsubscribe {
  let isWatching = true;
  let isAskingUser = false; // which holds a page up, too
  let timer: NodeJS.Timeout;
  page.on('Page.javascriptDialogOpening', () => {
    isAskingUser = true;
  });
  page.on('Page.javascriptDialogClosed', () => {
    isAskingUser = false;
  });

  const beat = async () => {
    let isAnswered = false;
    let isSilent = false;
    timer = setTimeout(() => {
      // The host may have been busy itself: what has arrived meanwhile comes first.
      setImmediate(() => {
        isSilent = isWatching && !isAnswered && !isAskingUser;
        if (isSilent) onSilent();
      });
    }, PATIENCE_MS).unref();
    await page.send('Runtime.evaluate', { expression: '1' }).catch(() => {
      isWatching = false; // the engine has ended
    });
    isAnswered = true;
    clearTimeout(timer);
    if (!isWatching) return;
    if (isSilent) onBack();
    timer = setTimeout(beat, PAUSE_MS).unref();
  };
  beat();

  return () => {
    isWatching = false;
    clearTimeout(timer);
  };
}
