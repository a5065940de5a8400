/**
 * In an ordinary browser, all tabs share one session. Whoever changes it lets the other tabs drop the former user first:
 * none shows, sends or stores anything under the wrong account.
 */
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/** Each tab holds this lock, together with the others, while it works for whoever is signed in. */
export const SESSION_LOCK = 'glimbra-session';
/** Carries the page that is about to change the session. */
export const SESSION_CHANNEL = 'glimbra-session';
export const THIS_PAGE = String(Math.random());
/** On the same channel: the session has changed already, as another site's page does it. */
export const SESSION_BEGUN = 'begun';

/** A tab that hangs doesn't keep the others from signing in. */
const PATIENCE_MS = 2000;

/** Where the browser keeps no site data, tabs share no session either. */
export const isSharingDenied = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'SecurityError';

/** Null in a Firefox that keeps no site data. */
export function openSessionChannel(): BroadcastChannel | null {
  try {
    return new BroadcastChannel(SESSION_CHANNEL);
  } catch (error) {
    if (isSharingDenied(error)) return null;
    throw error;
  }
}

export const tellSessionBegun = (): void => tellPages(SESSION_BEGUN);

function tellPages(message: string): void {
  const channel = openSessionChannel();
  channel?.postMessage(message);
  channel?.close();
}

/** Runs what changes who is signed in, once no other tab counts on the old session. */
export async function changeSharedSession<Result>(change: () => Promise<Result>): Promise<Result> {
  if (isDesktopRuntime()) return change();
  const { promise, resolve } = Promise.withResolvers<Result>();
  let hasBegun = false;
  const run = () => {
    hasBegun = true;
    const changing = change();
    resolve(changing);
    return changing;
  };
  const granted = navigator.locks.request(SESSION_LOCK, { signal: AbortSignal.timeout(PATIENCE_MS) }, run);
  tellPages(THIS_PAGE);
  // How the change itself ends is told by its own promise, also when another tab loses patience with it.
  granted
    .catch((error) => {
      if (hasBegun) return;
      return isSharingDenied(error) ? run() : navigator.locks.request(SESSION_LOCK, { steal: true }, run);
    })
    .catch(() => undefined);
  return promise;
}
