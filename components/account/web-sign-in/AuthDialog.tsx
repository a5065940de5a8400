import { useEffect, useState } from 'react';
import { useAuthSession } from '@/client/account/auth-session';
import { Dialog, DialogContent, useStableCallback } from '@/components/ui';
import { onSessionUserChange } from '@/stores/session';
import { AuthForm } from './AuthForm';
import { ForgotPasswordForm } from './ForgotPasswordForm';
import { RegistrationSuccessView } from './RegistrationSuccessView';
import { useAuthAttempt } from './use-auth-attempt';
import { type AuthDialogMode, INVITATION_CODE_LENGTH, useAuthForm } from './use-auth-form';
import { usePasskeySignIn } from './use-passkey-sign-in';
import { useSupportOffer } from './use-support-offer';

export interface AuthDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly onAuthSuccess?: () => void;
  /** Replaces the dialog's own sign-in by passkey. */
  readonly onPasskeySignInOverride?: () => Promise<void> | void;
  readonly onPasskeyCancel?: () => void;
  /** The path to which Google and GitHub redirect after the sign-in. */
  readonly successRedirectPath?: string;
  /** When given, the dialog opens in sign-up mode with this code. */
  readonly initialInvitationCode?: string;
  readonly initialMode?: AuthDialogMode;
}

/** The sign-in dialog for ordinary browsers, where there is no host. Each opening starts with an empty form. */
export function AuthDialog(props: AuthDialogProps) {
  const { open } = props;
  const [opening, setOpening] = useState({ open, count: 0 });
  if (opening.open !== open) setOpening({ open, count: opening.count + (open ? 1 : 0) });
  return <OpenedDialog key={opening.count} {...props} />;
}

function OpenedDialog({
  open,
  onOpenChange,
  onAuthSuccess,
  onPasskeySignInOverride,
  onPasskeyCancel,
  successRedirectPath = '/editor',
  initialInvitationCode = '',
  initialMode = 'signin',
}: AuthDialogProps) {
  const { refetch } = useAuthSession();
  const [isRegistered, setRegistered] = useState(false);
  const attempt = useAuthAttempt(open);
  const isSupportOffered = useSupportOffer(open, attempt.error);

  /** Also runs when a request succeeds after the dialog was closed, because the user is signed in by then. */
  const finish = useStableCallback(() => {
    setRegistered(false);
    onAuthSuccess?.();
    if (open) onOpenChange(false);
  });
  const refreshSession = () => refetch().catch((error) => console.warn('Failed to refresh session after auth:', error));
  const onSignedIn = async () => {
    await refreshSession();
    finish();
  };
  const showRegistration = useStableCallback(() => (open ? setRegistered(true) : finish()));
  const onRegistered = async () => {
    await refreshSession();
    showRegistration();
  };
  const leaveSignedIn = useStableCallback((userId: string | null) => {
    if (userId && open && !isRegistered && !attempt.isLoading) onOpenChange(false);
  });
  // The user may have signed in in another tab, for example.
  useEffect(() => onSessionUserChange(leaveSignedIn), [leaveSignedIn]);

  const form = useAuthForm({
    initialMode: initialInvitationCode ? 'signup' : initialMode,
    initialCode: initialInvitationCode.toUpperCase().slice(0, INVITATION_CODE_LENGTH),
    attempt,
    onSignedIn,
    onRegistered,
  });
  const passkey = usePasskeySignIn({
    isOpen: open,
    attempt: attempt.attempt,
    onSuccess: onSignedIn,
    onCancel: onPasskeyCancel,
    override: onPasskeySignInOverride,
  });

  return (
    <Dialog open={open} onOpenChange={(next) => (isRegistered && !next ? finish() : onOpenChange(next))}>
      <DialogContent overlayClassName="z-(--z-dialog)" className="z-(--z-over-dialog) max-w-108 gap-5">
        {isRegistered ? (
          <RegistrationSuccessView email={form.email} isRunning={open} onEnd={finish} />
        ) : form.mode === 'forgot_password' ? (
          <ForgotPasswordForm form={form} attempt={attempt} />
        ) : (
          <AuthForm
            form={form}
            attempt={attempt}
            passkey={passkey}
            successRedirectPath={successRedirectPath}
            isSupportOffered={isSupportOffered}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}
