import { validatePassword } from '@/client/account/credential-rules';
import { Button, DialogDescription, DialogHeader, DialogTitle, Logo, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { SupportLink } from '../SupportLink';
import { Field } from '../settings/Field';
import { PasswordStrengthMeter } from '../settings/PasswordStrengthMeter';
import { BotCheckWidget } from './BotCheckWidget';
import type { ForgotPasswordFormProps } from './ForgotPasswordForm';
import { InvitationCodeInput } from './InvitationCodeInput';
import { ProviderButtons } from './ProviderButtons';
import { TermsConsent } from './TermsConsent';
import type { AuthFormState } from './use-auth-form';
import type { usePasskeySignIn } from './use-passkey-sign-in';

export interface AuthFormProps extends ForgotPasswordFormProps {
  readonly passkey: ReturnType<typeof usePasskeySignIn>;
  readonly successRedirectPath: string;
  readonly isSupportOffered: boolean;
}

const TEXT_LINK = 'text-fg underline decoration-line-strong underline-offset-4 hover:decoration-current';

export function AuthForm({ form, attempt, passkey, successRedirectPath, isSupportOffered }: AuthFormProps) {
  const { auth } = useLanguage().t;
  const isSignUp = form.mode === 'signup';
  const needsCode = isSignUp && form.isInvitationRequired;
  const room = needsCode ? 'min-h-51' : isSignUp ? 'min-h-30' : 'min-h-13.5';
  const isBusy = attempt.isLoading && !passkey.isWaiting;
  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2 pr-8">
          <Logo className="size-5" />
          {isSignUp ? auth.createAccount : auth.welcomeBack}
        </DialogTitle>
        <DialogDescription>{isSignUp ? auth.signUpDescription : auth.enterCredentials}</DialogDescription>
      </DialogHeader>
      <form
        noValidate
        className="flex flex-col"
        onSubmit={(event) => {
          event.preventDefault();
          void form.submit();
        }}
      >
        {!needsCode && (
          <ProviderButtons
            attempt={attempt}
            successRedirectPath={successRedirectPath}
            onPasskey={isSignUp ? undefined : passkey.signIn}
            isPasskeyBusy={passkey.isWaiting}
          />
        )}
        <Credentials form={form} isReadOnly={attempt.isLoading} />
        {/* Has room for all messages, so that the buttons don't move. */}
        <div className={cn('flex flex-col gap-2 py-2.5', room)}>
          {isSignUp && (
            <div className={cn(needsCode && 'min-h-17')}>
              {form.password !== '' && <PasswordStrengthMeter {...validatePassword(form.password)} />}
            </div>
          )}
          {needsCode && <InvitationCodeInput code={form.code} onChange={form.setCode} readOnly={attempt.isLoading} />}
          {attempt.error !== null && <Notice>{attempt.error}</Notice>}
        </div>
        {isSignUp && <TermsConsent isAccepted={form.isAccepted} onChange={form.setAccepted} />}
        <BotCheckWidget botCheck={attempt.botCheck} />
        <Button
          type="submit"
          variant="primary"
          size="action"
          busy={isBusy}
          disabled={!isBusy && (attempt.isLoading || !form.canSubmit)}
        >
          {isSignUp ? auth.createAccountButton : auth.signInButton}
        </Button>
        <p className="mt-4 text-center text-fg-muted text-ui">
          {isSignUp ? auth.alreadyHaveAccount : auth.dontHaveAccount}{' '}
          <button type="button" className={TEXT_LINK} onClick={() => form.changeMode(isSignUp ? 'signin' : 'signup')}>
            {isSignUp ? auth.signInLink : auth.signUpLink}
          </button>
        </p>
        <p className="mt-1 min-h-4.5 text-center text-fg-muted text-ui">
          {isSupportOffered && <SupportLink className={TEXT_LINK}>{auth.supportLink}</SupportLink>}
        </p>
      </form>
    </>
  );
}

function Credentials({ form, isReadOnly }: { readonly form: AuthFormState; readonly isReadOnly: boolean }) {
  const { auth } = useLanguage().t;
  const isSignUp = form.mode === 'signup';
  return (
    <>
      <Field
        label={auth.email}
        type="email"
        autoComplete={isSignUp ? 'email' : 'username'}
        placeholder={auth.emailPlaceholder}
        required
        readOnly={isReadOnly}
        value={form.email}
        onChange={(event) => form.setEmail(event.target.value)}
      />
      <div className="relative mt-4">
        <Field
          label={auth.password}
          type="password"
          autoComplete={isSignUp ? 'new-password' : 'current-password'}
          placeholder={isSignUp ? auth.passwordPlaceholder : undefined}
          required
          minLength={8}
          readOnly={isReadOnly}
          value={form.password}
          onChange={(event) => form.setPassword(event.target.value)}
        />
        {!isSignUp && (
          <button
            type="button"
            tabIndex={-1}
            className="absolute top-0 right-0 text-fg-muted text-ui hover:text-fg"
            onClick={() => form.changeMode('forgot_password')}
          >
            {auth.forgotPassword.link}
          </button>
        )}
      </div>
    </>
  );
}
