import { Fingerprint } from 'lucide-react';
import type { ReactNode } from 'react';
import { authClient } from '@/client/account/auth-client';
import { Button, Icon } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useGitHubSignInEnabled, useGoogleSignInEnabled } from '@/stores/auth-config';
import { type AuthAttempt, requireSuccess } from './use-auth-attempt';

interface ProviderButtonsProps {
  readonly attempt: AuthAttempt;
  readonly successRedirectPath: string;
  /** Absent in sign-up mode because a passkey belongs to an existing account. */
  readonly onPasskey?: () => void;
  readonly isPasskeyBusy: boolean;
}

/** Buttons for signing in without a password. */
export function ProviderButtons({ attempt, successRedirectPath, onPasskey, isPasskeyBusy }: ProviderButtonsProps) {
  const { auth } = useLanguage().t;
  const isGoogleEnabled = useGoogleSignInEnabled();
  const isGitHubEnabled = useGitHubSignInEnabled();
  const signInWith = (provider: 'google' | 'github', name: string) => () =>
    attempt.attempt({ log: `${name} sign in error`, failure: `Failed to sign in with ${name}` }, async () =>
      requireSuccess(await authClient.signIn.social({ provider, callbackURL: successRedirectPath })),
    );
  const ways: Way[] = [];
  if (isGoogleEnabled) {
    const icon = <Icon icon="simple-icons:google" />;
    ways.push({ label: auth.continueWithGoogle, icon, start: signInWith('google', 'Google') });
  }
  if (isGitHubEnabled) {
    const icon = <Icon icon="simple-icons:github" />;
    ways.push({ label: auth.continueWithGitHub, icon, start: signInWith('github', 'GitHub') });
  }
  if (onPasskey) {
    ways.push({ label: auth.signInWithPasskey, icon: <Fingerprint />, start: onPasskey, isBusy: isPasskeyBusy });
  }
  if (ways.length === 0) return null;

  return (
    <>
      <div className="flex gap-2">
        {ways.map(({ label, icon, start, isBusy }) => (
          <Button
            key={label}
            size="lg"
            icon={icon}
            aria-label={label}
            title={ways.length > 1 ? label : undefined}
            busy={isBusy}
            disabled={attempt.isLoading && !isBusy}
            onClick={start}
            className="h-10 flex-1"
          >
            {ways.length === 1 && label}
          </Button>
        ))}
      </div>
      <div className="my-4 flex items-center gap-3 text-fg-faint text-ui">
        <span className="h-px flex-1 bg-line-strong" />
        {auth.or}
        <span className="h-px flex-1 bg-line-strong" />
      </div>
    </>
  );
}

interface Way {
  readonly label: string;
  readonly icon: ReactNode;
  readonly start: () => void;
  readonly isBusy?: boolean;
}
