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
  const methods: SignInMethod[] = [];
  if (isGoogleEnabled) {
    const icon = <Icon icon="simple-icons:google" />;
    methods.push({ label: auth.continueWithGoogle, icon, start: signInWith('google', 'Google') });
  }
  if (isGitHubEnabled) {
    const icon = <Icon icon="simple-icons:github" />;
    methods.push({ label: auth.continueWithGitHub, icon, start: signInWith('github', 'GitHub') });
  }
  if (onPasskey) {
    methods.push({ label: auth.signInWithPasskey, icon: <Fingerprint />, start: onPasskey, isBusy: isPasskeyBusy });
  }
  if (methods.length === 0) return null;

  return (
    <>
      <div className="flex gap-2">
        {methods.map(({ label, icon, start, isBusy }) => (
          <Button
            key={label}
            size="lg"
            icon={icon}
            aria-label={label}
            title={methods.length > 1 ? label : undefined}
            busy={isBusy}
            disabled={attempt.isLoading && !isBusy}
            onClick={start}
            className="h-10 flex-1"
          >
            {methods.length === 1 && label}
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

interface SignInMethod {
  readonly label: string;
  readonly icon: ReactNode;
  readonly start: () => void;
  readonly isBusy?: boolean;
}
