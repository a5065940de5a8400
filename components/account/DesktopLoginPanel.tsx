import { ArrowRight } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { DesktopAuthBackground, DesktopBrandHeader, openPublicPage } from '@/components/frame';
import { Button, Spinner } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopPlatform, DesktopStatus } from '@/desktop/shared/status';
import { showSignedInToast, showSignInFailure } from './sign-in-toasts';

export interface DesktopLoginPanelProps {
  /** Unknown when the host gave no status. */
  readonly desktopPlatform?: DesktopPlatform;
  readonly onStatusChange: (status: DesktopStatus) => void;
}

const LINKS = [
  { label: 'Help', path: '/#faq' },
  { label: 'Privacy Policy', path: '/privacy-policy' },
  { label: 'Terms of Service', path: '/terms-of-service' },
] as const;

/** What a newcomer sees first: sign in by the browser, or go on without an account. */
export function DesktopLoginPanel({ desktopPlatform, onStatusChange }: DesktopLoginPanelProps) {
  const { isWaiting, signIn } = useBrowserSignIn(onStatusChange);

  const continueAsGuest = async () => {
    try {
      const status = await getDesktopBridge()?.app.continueAsGuest();
      if (status) onStatusChange(status);
    } catch (error) {
      console.warn('[DesktopLoginPanel] Failed to continue as guest:', error);
    }
  };

  return (
    <DesktopAuthBackground desktopPlatform={desktopPlatform}>
      <div className="w-full max-w-107.5 animate-rise-in">
        <DesktopBrandHeader title="Glimbra" subtitle="Sign in with your Glimbra account or continue as Guest." />
        <div className="mt-8 flex flex-col gap-3 rounded-dialog border border-line bg-well p-6">
          <Button variant="primary" size="action" disabled={isWaiting} onClick={signIn}>
            {isWaiting ? (
              <>
                <Spinner />
                Waiting for browser...
              </>
            ) : (
              <>
                Sign in with Glimbra
                <ArrowRight />
              </>
            )}
          </Button>
          <Button size="action" className="border border-line" disabled={isWaiting} onClick={continueAsGuest}>
            Continue as Guest
          </Button>
          <nav aria-label="Glimbra account and legal links" className="mt-1 flex flex-wrap justify-center gap-x-2">
            {LINKS.map(({ label, path }) => (
              <Button key={path} variant="ghost" size="sm" onClick={() => openPublicPage(path)}>
                {label}
              </Button>
            ))}
          </nav>
        </div>
      </div>
    </DesktopAuthBackground>
  );
}

/** The browser may take minutes: the host then tells how the sign-in ended, not the call that began it. */
function useBrowserSignIn(onStatusChange: (status: DesktopStatus) => void) {
  const [isWaiting, setIsWaiting] = useState(false);

  const finish = useCallback(
    (status: DesktopStatus) => {
      setIsWaiting(false);
      onStatusChange(status);
      if (status.auth.mode === 'signed-in') showSignedInToast();
    },
    [onStatusChange],
  );

  const fail = useCallback((message: string) => {
    setIsWaiting(false);
    void prepareNextSignIn();
    showSignInFailure(message);
  }, []);

  useEffect(() => {
    const app = getDesktopBridge()?.app;
    const ends = [app?.onSignInCompleted(finish), app?.onSignInFailed(fail)];
    return () => {
      for (const end of ends) end?.();
    };
  }, [finish, fail]);

  const signIn = async () => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    setIsWaiting(true);
    try {
      const status = await bridge.app.signInWithGlimbra({ initialMode: 'signin' });
      if (status.auth.mode === 'signed-in') finish(status);
      else onStatusChange(status);
    } catch (error) {
      fail(error instanceof Error ? error.message : 'Please try again.');
    }
  };

  return { isWaiting, signIn };
}

async function prepareNextSignIn(): Promise<void> {
  try {
    await getDesktopBridge()?.app.prewarmSignIn();
  } catch (error) {
    console.warn('[DesktopLoginPanel] Failed to prewarm sign in:', error);
  }
}
