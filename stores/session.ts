/** The page's copy of who is signed in. On the desktop it comes from the host's status, and most code only reads it. */
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

export interface PageUser {
  readonly id: string;
  readonly name: string;
  /** May be empty. */
  readonly email: string;
  readonly emailVerified: boolean;
  readonly image: string | null;
  readonly createdAt: Date;
  readonly updatedAt: Date;
}

/** On the desktop, the fields of `session` are placeholders because the host keeps the credential. */
export interface PageSession {
  readonly user: PageUser;
  readonly session: {
    readonly id: string;
    readonly token: string;
    readonly userId: string;
    readonly expiresAt: Date;
    readonly createdAt: Date;
    readonly updatedAt: Date;
    readonly ipAddress: string | null;
    readonly userAgent: string | null;
  };
}

interface SessionState {
  readonly session: PageSession | null;
  readonly isPending: boolean;
  readonly hasInitialized: boolean;
  readonly isHydratedFromSSR: boolean;
  /** Set when the session has expired. `session` still names its user, whose open work is kept until a sign-in. */
  readonly hasEnded: boolean;
  readonly error: unknown;
}

interface SessionActions {
  /** Stores the session only when its user or the user's data has changed, to spare subscribers needless updates. */
  setSession: (session: PageSession | null) => void;
  /** For pages that a server has rendered with the session. */
  hydrateFromSSR: (session: PageSession | null) => void;
  endSession: () => void;
  setPending: (isPending: boolean) => void;
  setInitialized: () => void;
  setError: (error: unknown) => void;
  clearSession: () => void;
  reset: () => void;
}

const INITIAL_STATE: SessionState = {
  session: null,
  isPending: true,
  hasInitialized: false,
  isHydratedFromSSR: false,
  hasEnded: false,
  error: null,
};

export const useSessionStore = create<SessionState & SessionActions>()(
  subscribeWithSelector((set, get) => ({
    ...INITIAL_STATE,
    setSession: (session) => {
      if (!isSameUser(get().session, session)) set({ session, hasEnded: false, error: null });
      else if (get().hasEnded) set({ hasEnded: false });
    },
    hydrateFromSSR: (session) => {
      if (get().hasInitialized && isSameUser(get().session, session)) return;
      set({ session, isPending: false, hasInitialized: true, isHydratedFromSSR: true, error: null });
    },
    endSession: () => set({ hasEnded: true }),
    setPending: (isPending) => set({ isPending }),
    setInitialized: () => set({ hasInitialized: true, isPending: false }),
    setError: (error) => set({ error }),
    clearSession: () => set({ session: null, hasEnded: false, error: null, isHydratedFromSSR: false }),
    reset: () => set(INITIAL_STATE),
  })),
);

function isSameUser(current: PageSession | null, next: PageSession | null): boolean {
  const [a, b] = [current?.user, next?.user];
  return a?.id === b?.id && a?.name === b?.name && a?.email === b?.email && a?.emailVerified === b?.emailVerified;
}

const isLoading = (state: SessionState) => state.isPending || !state.hasInitialized;

/** The signed-in user's id, for code outside components. */
export function getSessionUserId(): string | null {
  return useSessionStore.getState().session?.user.id ?? null;
}

/** True when the session has expired, so that no requests can be sent for the user whose work is still open. */
export const hasSessionEnded = () => useSessionStore.getState().hasEnded;

/**
 * Resolves to true when the user of an expired session signs in again, and to false when another user or a guest
 * continues, or at once when the session hasn't expired.
 */
export function waitForUserReturn(): Promise<boolean> {
  const userId = getSessionUserId();
  if (!hasSessionEnded()) return Promise.resolve(false);
  return new Promise((resolve) => {
    const stop = useSessionStore.subscribe(
      (state) => state.hasEnded,
      () => {
        stop();
        resolve(getSessionUserId() === userId);
      },
    );
  });
}

/** True until it is known who is signed in. */
export const isSessionLoading = () => isLoading(useSessionStore.getState());

export function waitForSession(): Promise<void> {
  if (!isSessionLoading()) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = useSessionStore.subscribe(isLoading, (isStillLoading) => {
      if (isStillLoading) return;
      stop();
      resolve();
    });
  });
}

/** Calls the listener when another user signs in, or the user signs out. Returns a function that unsubscribes. */
export function onSessionUserChange(listener: (userId: string | null) => void): () => void {
  return useSessionStore.subscribe((state) => state.session?.user.id ?? null, listener);
}

/**
 * Calls the listener with the id of a user who has signed out or was replaced, so that data of that user can be
 * dropped. Isn't called when a guest signs in, because a guest's work continues.
 */
export function onSessionUserLeave(listener: (userId: string) => void): () => void {
  return useSessionStore.subscribe(
    (state) => state.session?.user.id ?? null,
    (_, formerUserId) => {
      if (formerUserId !== null) listener(formerUserId);
    },
  );
}

export const useSessionUser = () => useSessionStore((state) => state.session?.user ?? null);
export const useSessionUserId = () => useSessionStore((state) => state.session?.user.id ?? null);
export const useSessionEmail = () => useSessionStore((state) => state.session?.user.email ?? null);
export const useIsSignedIn = () => useSessionStore((state) => state.session !== null);
export const useIsSessionLoading = () => useSessionStore(isLoading);

/** The owner of records in the page's own database. Unlike the host's namespace, it has no "user:" prefix. */
export function toStorageUserId(userId: string | null | undefined): string {
  return userId || 'guest';
}
