// An unresponsive page keeps its window from closing, so the host asks the user whether to wait, restart or close it.
import { setTimeout as wait } from 'node:timers/promises';
import type { ShellWindow } from '@/desktop/shell/types';
import type { DesktopHost } from '../host';

type Choice = 'wait' | 'restart' | 'close';

const BUTTONS = ['Wait', 'Reload', 'Close'] as const;
const CHOICES: readonly Choice[] = ['wait', 'restart', 'close'];
const REPEAT_DELAY_MS = 60_000;
/** How often to check whether a hidden window is on screen again. */
const POLL_MS = 3000;

/** Repeats the question until the page responds, or until the user chooses "Close", which calls `close`. */
export function watchUnresponsivePage(host: DesktopHost, window: ShellWindow, close: () => void): void {
  window.on('unresponsive', async () => {
    const controller = new AbortController();
    window.once('responsive', () => controller.abort());
    window.once('closed', () => controller.abort());
    while (!controller.signal.aborted) {
      const hasUser = window.isOnScreen;
      if (hasUser && (await confirmClosingUnresponsivePage(host, window))) return close();
      const pause = hasUser ? REPEAT_DELAY_MS : POLL_MS;
      await wait(pause, null, { signal: controller.signal, ref: false }).catch(() => {});
    }
  });
}

/** Resolves to true when the user chooses to close the window despite unsaved changes. */
export async function confirmClosingUnresponsivePage(host: DesktopHost, window: ShellWindow): Promise<boolean> {
  host.unresponsivePageQuestion ??= ask(host, window).finally(() => {
    host.unresponsivePageQuestion = null;
  });
  return host.unresponsivePageQuestion;
}

async function ask({ shell }: DesktopHost, window: ShellWindow): Promise<boolean> {
  const controller = new AbortController();
  const subscriptions = [
    window.once('responsive', () => controller.abort()),
    window.once('closed', () => controller.abort()),
  ];
  const question = shell.dialogs.showMessage(
    {
      type: 'warning',
      title: shell.app.name,
      message: 'Glimbra isn’t responding',
      detail:
        'It may just need more time. If you reload or close it, your icons will be kept, but your latest changes may be lost.',
      buttons: BUTTONS,
      defaultButton: 0,
      cancelButton: 0,
      signal: controller.signal,
    },
    window,
  );
  const answer = await question.catch((error: unknown) => {
    console.warn('[Desktop] Failed to show the dialog about an unresponsive page:', error);
    return null;
  });
  for (const unsubscribe of subscriptions) unsubscribe();
  const choice = answer === null ? null : CHOICES[answer];
  if (choice === 'wait' && !controller.signal.aborted) window.stayOpen();
  if (choice === 'restart') window.page.restart();
  return choice === 'close';
}
