/*
 * Shows the sign-in card and reports a new status to the parent through `onStatusChange`. The
 * sign-in button follows the phase from `useBrowserSignIn`, which also receives the callback,
 * while guest access goes straight to the host through the bridge. The links below open public
 * pages by path.
 */
import { ArrowRight } from 'lucide-react';
import { useBrowserSignIn } from '@/client/account/browser-sign-in';
import { DesktopAuthBackground, DesktopBrandHeader, openPublicPage } from '@/components/frame';
import { Button, Spinner } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopPlatform, DesktopStatus } from '@/desktop/shared/status';

export interface DesktopLoginPanelProps {
  /** Absent when the host gave no status. */
  readonly desktopPlatform?: DesktopPlatform;
  readonly onStatusChange: (status: DesktopStatus) => void;
}

const LINKS = [
  { label: 'Help', path: '/#faq' },
  { label: 'Privacy Policy', path: '/privacy-policy' },
  { label: 'Terms of Service', path: '/terms-of-service' },
] as const;

/** The first screen for new users: sign in through the browser, or continue without an account. */
export function DesktopLoginPanel({ desktopPlatform, onStatusChange }: DesktopLoginPanelProps) {
  // While `phase` is 'idle' the button offers the sign-in, and in every other phase it shows the
  // spinner and the waiting label. It is disabled just during 'opening', so a user who closed the
  // browser tab can click again to restart.
  const { phase, signIn } = useBrowserSignIn({
    onStatusChange,
    prewarmFailure: '[DesktopLoginPanel] Failed to prewarm sign in:',
  });

  const continueAsGuest = async () => {
    try {
      // Without a bridge the optional chaining yields undefined. The check below then skips the
      // callback, so the click has no effect.
      const status = await getDesktopBridge()?.app.continueAsGuest();
      if (status) onStatusChange(status);
    } catch (error) {
      // A failure is logged and the panel stays as it was, so the user can click again. The catch
      // also covers errors thrown by `onStatusChange`, because it is called inside the same block.
      console.warn('[DesktopLoginPanel] Failed to continue as guest:', error);
    }
  };

  return (
    <DesktopAuthBackground desktopPlatform={desktopPlatform}>
      <div className="w-full max-w-107.5 animate-rise-in">
        <DesktopBrandHeader title="Glimbra" subtitle="Sign in with your Glimbra account or continue as Guest." />
        <div className="mt-8 flex flex-col gap-3 rounded-dialog border border-line bg-well p-6">
          <Button variant="primary" size="action" disabled={phase === 'opening'} onClick={() => signIn()}>
            {phase !== 'idle' ? (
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
          <Button size="action" className="border border-line" onClick={continueAsGuest}>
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
