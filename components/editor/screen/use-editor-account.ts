/** The current user, and the way to sign in for actions that need an account. */
import { useLayoutEffect } from 'react';
import { useAuthSession } from '@/client/account/auth-session';
import { useBrowserSignIn } from '@/client/account/browser-sign-in';
import { useCanSyncToCloud } from '@/client/materials/cloud-access';
import type { BrowserSignInPhase } from '@/stores/browser-sign-in';
import { type PageSession, type PageUser, useSessionStore } from '@/stores/session';
import type { AuthMode } from '@/stores/ui';

export interface EditorAccount {
  readonly session: PageSession | null;
  readonly user: PageUser | null;
  readonly isSignedIn: boolean;
  /** Set until the session is known. */
  readonly isLoading: boolean;
  readonly canSyncToCloud: boolean;
  readonly signInPhase: BrowserSignInPhase;
  readonly openSignIn: (mode?: AuthMode) => Promise<void>;
}

/** `initialSession` is used until the session has loaded. */
export function useEditorAccount(initialSession: PageSession | null): EditorAccount {
  const { session: storedSession, isPending } = useAuthSession();
  const isUnknown = useSessionStore(({ hasInitialized }) => !hasInitialized);
  const session = storedSession ?? (isUnknown ? initialSession : null);
  // Before any effect sends a request, because requests for a user whom the store doesn't name are refused.
  useLayoutEffect(() => {
    if (isUnknown && initialSession) useSessionStore.getState().hydrateFromSSR(initialSession);
  }, [isUnknown, initialSession]);
  const user = session?.user ?? null;
  const isSignedIn = user !== null;
  const isLoading = isPending && !isSignedIn;
  const canSyncToCloud = useCanSyncToCloud();
  const { phase: signInPhase, signIn: openSignIn } = useBrowserSignIn();

  return {
    session,
    user,
    isSignedIn,
    isLoading,
    canSyncToCloud,
    signInPhase,
    openSignIn,
  };
}
