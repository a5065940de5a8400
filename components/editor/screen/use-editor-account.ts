/** Who works in the editor, and the way to sign in for actions that need an account. */
import { useCallback, useEffect, useState } from 'react';
import { useAuthSession } from '@/client/account/auth-session';
import { useCanSyncToCloud } from '@/client/materials/cloud-access';
import { showSignedInToast, showSignInFailure } from '@/components/account';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { describeError } from '@/lib/utils/describe-error';
import type { PageSession, PageUser } from '@/stores/session';
import type { AuthMode } from '@/stores/ui';

export interface EditorAccount {
  readonly session: PageSession | null;
  readonly user: PageUser | null;
  readonly isSignedIn: boolean;
  /** It isn't known yet who the user is. */
  readonly isLoading: boolean;
  readonly canSyncToCloud: boolean;
  /** The user is signing in, in the browser. */
  readonly isWaitingForSignIn: boolean;
  readonly openSignIn: (mode?: AuthMode) => Promise<void>;
  /** True when the user is signed in. Otherwise the action is off, and signing in begins. */
  readonly requireSignIn: () => boolean;
}

/** `initialSession` counts until the page knows better. */
export function useEditorAccount(initialSession: PageSession | null): EditorAccount {
  const { session: storedSession, isPending } = useAuthSession();
  const session = storedSession ?? (isPending ? initialSession : null);
  const user = session?.user ?? null;
  const isSignedIn = user !== null;
  const isLoading = isPending && !isSignedIn;
  const canSyncToCloud = useCanSyncToCloud();
  const { isWaitingForSignIn, openSignIn } = useBrowserSignIn(isSignedIn);

  const requireSignIn = useCallback(() => {
    if (!isSignedIn && !isLoading && !isWaitingForSignIn) openSignIn();
    return isSignedIn;
  }, [isSignedIn, isLoading, isWaitingForSignIn, openSignIn]);

  return {
    session,
    user,
    isSignedIn,
    isLoading,
    canSyncToCloud,
    isWaitingForSignIn,
    openSignIn,
    requireSignIn,
  };
}

/** It may take minutes. The host says how it ended, by its answer, by a message, or by the user who is there. */
function useBrowserSignIn(isSignedIn: boolean) {
  const [isWaiting, setIsWaiting] = useState(false);
  if (isWaiting && isSignedIn) setIsWaiting(false);

  useEffect(
    () =>
      getDesktopBridge()?.app.onSignInFailed((message) => {
        setIsWaiting(false);
        showSignInFailure(message);
      }),
    [],
  );

  const openSignIn = useCallback(async (mode: AuthMode = 'signin') => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    setIsWaiting(true);
    try {
      const { auth } = await bridge.app.signInWithGlimbra({ initialMode: mode });
      if (auth.mode !== 'signed-in') return;
      setIsWaiting(false);
      showSignedInToast();
    } catch (error) {
      bridge.app
        .prewarmSignIn()
        .catch((failure) => console.warn('[IconGenerator] Failed to prewarm Desktop sign in:', failure));
      setIsWaiting(false);
      showSignInFailure(describeError(error) || 'Please try again.');
    }
  }, []);

  return { isWaitingForSignIn: isWaiting, openSignIn };
}
