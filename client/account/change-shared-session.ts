/**
 * In an ordinary browser, all tabs share one session. Before a tab changes it, the other tabs drop the previous user,
 * so that none of them shows, sends or stores anything under the wrong account.
 */
import { isDesktopRuntime } from '@/desktop/bridge/client.page';

/** A lock that all tabs share while they use the session. A tab that changes the session needs it exclusively. */
export const SESSION_LOCK = 'glimbra-session';
/** Carries the id of the page that is about to change the session. */
export const SESSION_CHANNEL = 'glimbra-session';
export const PAGE_ID = String(Math.random());
/** Sent on the same channel when the page of a sign-in provider has already changed the session. */
export const SESSION_STARTED = 'begun';

/** Limits the wait for the other tabs because one that hangs must not prevent a sign-in. */
const LOCK_TIMEOUT_MS = 2000;

/** Whether the browser stores no site data. Its tabs then share no session either. */
export const isSharingDenied = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'SecurityError';

/** Returns null in Firefox when it stores no site data. */
export function openSessionChannel(): BroadcastChannel | null {
  try {
    return new BroadcastChannel(SESSION_CHANNEL);
  } catch (error) {
    if (isSharingDenied(error)) return null;
    throw error;
  }
}

export const announceNewSession = (): void => notifyPages(SESSION_STARTED);

function notifyPages(message: string): void {
  const channel = openSessionChannel();
  channel?.postMessage(message);
  channel?.close();
}

/** Runs a change of the session, once no other tab uses the old one. */
export async function changeSharedSession<Result>(change: () => Promise<Result>): Promise<Result> {
  if (isDesktopRuntime()) return change();
  const { promise, resolve } = Promise.withResolvers<Result>();
  let hasStarted = false;
  const run = () => {
    hasStarted = true;
    const changing = change();
    resolve(changing);
    return changing;
  };
  const granted = navigator.locks.request(SESSION_LOCK, { signal: AbortSignal.timeout(LOCK_TIMEOUT_MS) }, run);
  notifyPages(PAGE_ID);
  // The outcome of the change is in its own promise, even if another tab steals the lock in the meantime.
  granted
    .catch((error) => {
      if (hasStarted) return;
      return isSharingDenied(error) ? run() : navigator.locks.request(SESSION_LOCK, { steal: true }, run);
    })
    .catch(() => undefined);
  return promise;
}
