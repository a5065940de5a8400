/** Loads the signed-in user from the service. */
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

/** Identifies the latest request. Responses to earlier ones are ignored. */
let latestRequest: symbol | null = null;

/** Loads the session again. In the desktop application, the host does so, and sends changes to its pages. */
export async function refetchSession(): Promise<void> {
  const bridge = getDesktopBridge();
  if (bridge) {
    await bridge.app.restoreSession();
    return;
  }
  const request = Symbol('session');
  latestRequest = request;
  const isLatest = () => latestRequest === request;
  const { setError, setInitialized } = useSessionStore.getState();
  try {
    const { data, error } = await requestAuth('session');
    if (!isLatest()) return;
    if (!error) applySession(readSession(data));
    setError(error);
  } catch (error) {
    if (isLatest()) setError(error);
    throw error;
  } finally {
    if (isLatest()) setInitialized();
  }
}

/** A session that is missing from the response has run out. Its user may sign in again, and continue in this page. */
function applySession(session: PageSession | null): void {
  const { setSession, endSession } = useSessionStore.getState();
  if (session || !getSessionUserId()) setSession(session);
  else endSession();
}

/**
 * Clears the session until the new one is loaded. With unsaved work, it is marked as ended instead: the same user may
 * be signing in again after the session has run out unnoticed, and then gets the work back.
 */
export function invalidateSession(): void {
  latestRequest = null;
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

/** The session in the form that the editor and the sign-in dialog use. */
export function useAuthSession() {
  const { data: session, isPending, refetch } = useSession();
  return { session, isPending, refetch };
}

/** Returns null for guests. */
function readSession(data: unknown): PageSession | null {
  const { user, session } = isRecord(data) ? data : {};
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
