import { useCallback, useEffect } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { errorMessage } from '@/desktop/shared/data';
import type { DesktopStatus } from '@/desktop/shared/status';
import { type BrowserSignInPhase, useBrowserSignInPhase } from '@/stores/browser-sign-in';
import { useIsSignedIn } from '@/stores/session';
import { type AuthMode, useUiStore } from '@/stores/ui';
import { showSignedInToast, showSignInFailure } from './sign-in-toasts';

export interface BrowserSignIn {
  readonly phase: BrowserSignInPhase;
  /** Opens the browser. Can be called again when the user has closed the page there. */
  readonly signIn: (mode?: AuthMode) => Promise<void>;
}

export interface BrowserSignInOptions {
  /** Called with each status that the host sends during the sign-in. */
  readonly onStatusChange?: (status: DesktopStatus) => void;
  /** The log message when the next sign-in can't be prepared. */
  readonly prewarmFailure?: string;
}

const PREWARM_FAILURE = '[IconGenerator] Failed to prewarm Desktop sign in:';

/**
 * Signs the user in through the browser, for every screen with a sign-in button. The host reports the outcome in its
 * response, in an event, or only by the new session.
 */
export function useBrowserSignIn({ onStatusChange, prewarmFailure }: BrowserSignInOptions = {}): BrowserSignIn {
  const phase = useBrowserSignInPhase();
  const isSignedIn = useIsSignedIn();

  useEffect(() => {
    if (isSignedIn && phase !== 'idle') succeed();
  }, [isSignedIn, phase]);

  useEffect(() => {
    const app = getDesktopBridge()?.app;
    const stopListening = [
      app?.onSignInFailed((message) => fail(message, prewarmFailure)),
      app?.onSignInCompleted((status) => {
        onStatusChange?.(status);
        if (status.auth.mode === 'signed-in') succeed();
        else useBrowserSignInPhase.setState('idle');
      }),
    ];
    return () => {
      for (const stop of stopListening) stop?.();
    };
  }, [onStatusChange, prewarmFailure]);

  const signIn = useCallback(
    (mode?: AuthMode) => startBrowserSignIn(mode, { onStatusChange, prewarmFailure }),
    [onStatusChange, prewarmFailure],
  );

  return { phase, signIn };
}

/** For actions that need an account. The screen around them follows the sign-in with `useBrowserSignIn`. */
export async function startBrowserSignIn(
  mode: AuthMode = 'signin',
  { onStatusChange, prewarmFailure }: BrowserSignInOptions = {},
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
    fail(errorMessage(error, 'Please try again.'), prewarmFailure);
  }
}

/** In an ordinary browser, users sign in within the page. */
function openSignInDialog(mode: AuthMode): void {
  const { setAuthInitialMode, openDialog } = useUiStore.getState();
  setAuthInitialMode(mode);
  openDialog('auth');
}

/** Shows a single toast because several events may report the same sign-in. */
function succeed(): void {
  if (useBrowserSignInPhase.getState() !== 'idle') showSignedInToast();
  useBrowserSignInPhase.setState('idle');
}

function fail(message: string, prewarmFailure = PREWARM_FAILURE): void {
  useBrowserSignInPhase.setState('idle');
  showSignInFailure(message);
  getDesktopBridge()
    ?.app.prewarmSignIn()
    .catch((error) => console.warn(prewarmFailure, error));
}
