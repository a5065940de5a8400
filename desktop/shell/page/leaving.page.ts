// Asks the host before the page goes to another document, and before its window closes.
import type { ShellSettings } from './protocol';
import { askHost } from './question.page';

export function askBeforeLeaving({ ticket }: ShellSettings): void {
  let isNavigating = false;

  navigation.addEventListener('navigate', (event) => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return;
    const decision = askHost(ticket, { kind: 'navigate', url: event.destination.url });
    if (decision === 'refuse' && event.cancelable) return event.preventDefault();
    isNavigating = true;
    setTimeout(() => {
      isNavigating = false;
    });
  });

  // The engine reports a closing window only when its page objects. The host then closes the engine's dialog.
  addEventListener('beforeunload', (event) => {
    if (event.isTrusted && !isNavigating) event.preventDefault();
  });
}
