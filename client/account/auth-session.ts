/** The signed-in user, as the service tells it. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { isRecord, textOrNull, toText } from '@/lib/utils/records';
import {
  getSessionUserId,
  hasSessionEnded,
  type PageSession,
  useIsSessionLoading,
  useSessionStore,
} from '@/stores/session';
import { getUnsavedWorks } from '@/stores/unsaved-work';
import { requestAuth } from './auth-request';

/** Of several, only the answer to the last one counts. */
let lastQuestion: symbol | null = null;

/** Asks anew who is signed in. The desktop's host does so itself, and tells its pages what has changed. */
export async function refetchSession(): Promise<void> {
  const bridge = getDesktopBridge();
  if (bridge) {
    await bridge.app.restoreSession();
    return;
  }
  const question = Symbol('session');
  lastQuestion = question;
  const isLast = () => lastQuestion === question;
  const { setError, setInitialized } = useSessionStore.getState();
  try {
    const { data, error } = await requestAuth('session');
    if (!isLast()) return;
    if (!error) takeSession(readSession(data));
    setError(error);
  } catch (error) {
    if (isLast()) setError(error);
    throw error;
  } finally {
    if (isLast()) setInitialized();
  }
}

/** Nobody has signed out here: who worked in this page may come back to it. */
function takeSession(session: PageSession | null): void {
  const { setSession, endSession } = useSessionStore.getState();
  if (session || !getSessionUserId()) setSession(session);
  else endSession();
}

/**
 * Nobody is signed in here until it is known again who is. Unsaved work waits behind an ended session: its own user may be
 * the one who comes, after a session that has run out unnoticed.
 */
export function forgetSession(): void {
  lastQuestion = null;
  if (hasSessionEnded()) return;
  const { setPending, clearSession, endSession } = useSessionStore.getState();
  if (getSessionUserId() && getUnsavedWorks().length > 0) return void endSession();
  setPending(true);
  clearSession();
}

export function useSession() {
  const data = useSessionStore((state) => state.session);
  const error = useSessionStore((state) => state.error);
  return { data, error, isPending: useIsSessionLoading(), refetch: refetchSession };
}

/** The session as the editor and the sign-in dialog look at it. */
export function useAuthSession() {
  const { data: session, isPending, refetch } = useSession();
  return { session, isPending, refetch };
}

/** Null for guests. */
function readSession(answer: unknown): PageSession | null {
  const { user, session } = isRecord(answer) ? answer : {};
  if (!isRecord(user) || !isRecord(session) || typeof user.id !== 'string') return null;
  return {
    user: {
      id: user.id,
      name: toText(user.name),
      email: toText(user.email),
      emailVerified: user.emailVerified === true,
      image: textOrNull(user.image),
      createdAt: readTime(user.createdAt),
      updatedAt: readTime(user.updatedAt),
    },
    session: {
      id: toText(session.id),
      token: '', // in a cookie that pages can't read
      userId: user.id,
      expiresAt: readTime(session.expiresAt),
      createdAt: readTime(session.createdAt),
      updatedAt: readTime(session.updatedAt),
      ipAddress: textOrNull(session.ipAddress),
      userAgent: textOrNull(session.userAgent),
    },
  };
}
const readTime = (value: unknown) => new Date(typeof value === 'string' ? value : Number.NaN);
