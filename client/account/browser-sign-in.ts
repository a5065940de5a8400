import { useCallback, useEffect } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopStatus } from '@/desktop/shared/status';
import { describeError } from '@/lib/utils/describe-error';
import { type BrowserSignInPhase, useBrowserSignInPhase } from '@/stores/browser-sign-in';
import { useIsSignedIn } from '@/stores/session';
import { type AuthMode, useUiStore } from '@/stores/ui';
import { showSignedInToast, showSignInFailure } from './sign-in-toasts';

export interface BrowserSignIn {
  readonly phase: BrowserSignInPhase;
  /** Opens the browser; once more when the user has lost its page. */
  readonly signIn: (mode?: AuthMode) => Promise<void>;
}

/**
 * Signing in by the browser, for every screen with a button for it. The host says how it ended: by its answer, by a
 * message, or by the user who is there. `onStatusChange` gets each status that comes with it.
 */
export function useBrowserSignIn(onStatusChange?: (status: DesktopStatus) => void): BrowserSignIn {
  const phase = useBrowserSignInPhase();
  const isSignedIn = useIsSignedIn();

  useEffect(() => {
    if (isSignedIn && phase !== 'idle') succeed();
  }, [isSignedIn, phase]);

  useEffect(() => {
    const app = getDesktopBridge()?.app;
    const stopListening = [
      app?.onSignInFailed(fail),
      app?.onSignInCompleted((status) => {
        onStatusChange?.(status);
        if (status.auth.mode === 'signed-in') succeed();
        else useBrowserSignInPhase.setState('idle');
      }),
    ];
    return () => {
      for (const stop of stopListening) stop?.();
    };
  }, [onStatusChange]);

  const signIn = useCallback((mode?: AuthMode) => startBrowserSignIn(mode, onStatusChange), [onStatusChange]);

  return { phase, signIn };
}

/** For actions that need an account. The screen that stands around them hears how it ends. */
export async function startBrowserSignIn(
  mode: AuthMode = 'signin',
  onStatusChange?: (status: DesktopStatus) => void,
): Promise<void> {
  const bridge = getDesktopBridge();
  if (!bridge) return openSignInDialog(mode);
  if (useBrowserSignInPhase.getState() === 'opening') return;
  useBrowserSignInPhase.setState('opening');
  try {
    const status = await bridge.app.signInWithGlimbra({ initialMode: mode });
    if (useBrowserSignInPhase.getState() === 'opening') useBrowserSignInPhase.setState('waiting');
    onStatusChange?.(status);
    if (status.auth.mode === 'signed-in') succeed();
  } catch (error) {
    fail(describeError(error) || 'Please try again.');
  }
}

/** In an ordinary browser, the page itself signs people in. */
function openSignInDialog(mode: AuthMode): void {
  const { setAuthInitialMode, openDialog } = useUiStore.getState();
  setAuthInitialMode(mode);
  openDialog('auth');
}

/** Several messages tell of the same sign-in. */
function succeed(): void {
  if (useBrowserSignInPhase.getState() !== 'idle') showSignedInToast();
  useBrowserSignInPhase.setState('idle');
}

function fail(message: string): void {
  useBrowserSignInPhase.setState('idle');
  showSignInFailure(message);
  getDesktopBridge()
    ?.app.prewarmSignIn()
    .catch((error) => console.warn('[BrowserSignIn] Failed to prewarm Desktop sign in:', error));
}
