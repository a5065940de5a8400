import { useState } from 'react';
import { authClient } from '@/client/account/auth-client';
import { validateEmail, validatePassword } from '@/client/account/credential-rules';
import { useLanguage } from '@/i18n';
import { useEmailAuthConfig, useInvitationRequired } from '@/stores/auth-config';
import { createRandomName } from './random-name';
import { type AuthAttempt, isResponseLost, requireSuccess } from './use-auth-attempt';

export type AuthDialogMode = 'signin' | 'signup' | 'forgot_password';

export const INVITATION_CODE_LENGTH = 8;

interface AuthFormOptions {
  readonly initialMode: AuthDialogMode;
  readonly initialCode: string;
  readonly attempt: AuthAttempt;
  readonly onSignedIn: () => Promise<void>;
  /** Called when the e-mail address of the new account has yet to be verified. */
  readonly onRegistered: () => Promise<void>;
}

export function useAuthForm({ initialMode, initialCode, attempt, ...on }: AuthFormOptions) {
  const { auth, invitation } = useLanguage().t;
  const isInvitationRequired = useInvitationRequired();
  const emailConfig = useEmailAuthConfig();
  const [mode, setMode] = useState(initialMode);
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [code, setCode] = useState(initialCode);
  const [isAccepted, setAccepted] = useState(false);
  const [isResetSent, setResetSent] = useState(false);
  const { isLoading, showError, clearError, botCheck } = attempt;
  const isSignUp = mode === 'signup';
  const invitationCode = code.trim().toUpperCase();
  const isInvited = !isInvitationRequired || invitationCode.length === INVITATION_CODE_LENGTH;

  const findObstacle = (): string | null => {
    if (!botCheck.isPassed) return 'Please complete the security check';
    if (isSignUp && !isAccepted) return 'Please accept the Terms of Service and Privacy Policy';
    if (isSignUp && !isInvited) return invitation.errors.invalidFormat;
    const { error: brokenRule } = validateEmail(email);
    if (brokenRule) return auth.validation[brokenRule];
    if (isSignUp && !validatePassword(password).isValid) return auth.validation.passwordRequirements;
    return null;
  };

  const signIn = () =>
    attempt.attempt({ log: 'Auth error', failure: 'Failed to sign in' }, async () => {
      requireSuccess(await authClient.signIn.email({ email, password }, botCheck.options));
      await on.onSignedIn();
    });

  /** Signs in after a lost response: the account may exist already, so that a second sign-up would be refused. */
  const signInToNewAccount = async (failure: unknown) => {
    if (!isResponseLost(failure) || botCheck.isOn) throw failure; // the token of the bot check has been used up
    const result = await authClient.signIn.email({ email, password }).catch(() => null);
    if (!result || result.error) throw failure;
  };

  const signUp = () =>
    attempt.attempt({ log: 'Auth error', failure: 'Failed to sign up' }, async () => {
      const account = { email, password, name: createRandomName(), ...(isInvitationRequired && { invitationCode }) };
      await authClient.signUp.email(account, botCheck.options).then(requireSuccess).catch(signInToNewAccount);
      await (emailConfig?.autoVerify ? on.onSignedIn() : on.onRegistered());
    });

  const submit = async () => {
    if (isLoading) return;
    const obstacle = findObstacle();
    if (obstacle) showError(obstacle);
    else await (isSignUp ? signUp() : signIn());
  };

  const requestReset = async () => {
    if (isLoading) return;
    if (!botCheck.isPassed) return showError('Please complete the security check');
    if (email.trim() === '') return showError(auth.validation.emailRequired);
    const request = { log: 'Forgot password error', failure: 'Failed to send reset email', needsCookies: false };
    await attempt.attempt(request, async () => {
      const redirectTo = `${location.origin}/reset-password`;
      requireSuccess(await authClient.requestPasswordReset({ email, redirectTo }, botCheck.options));
      setResetSent(true);
    });
  };

  const changeMode = (next: AuthDialogMode) => {
    if (next === 'forgot_password' || mode === 'forgot_password') {
      clearError();
      setResetSent(false);
      botCheck.renew();
    }
    setMode(next);
  };

  const isFilled = email !== '' && password !== '' && (!isSignUp || (isAccepted && isInvited));
  return {
    mode,
    changeMode,
    email,
    setEmail,
    password,
    setPassword: (next: string) => {
      setPassword(next);
      clearError();
    },
    code,
    setCode: (next: string) => {
      setCode(next);
      clearError();
    },
    isAccepted,
    setAccepted,
    isInvitationRequired,
    canSubmit: isFilled && botCheck.isPassed,
    submit,
    canRequestReset: email !== '' && botCheck.isPassed,
    requestReset,
    isResetSent,
  };
}

export type AuthFormState = ReturnType<typeof useAuthForm>;
