import { ArrowLeft, KeyRound, MailCheck } from 'lucide-react';
import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { Field } from '../settings/Field';
import { FormDialogHeader } from '../settings/FormDialog';
import { BotCheckWidget } from './BotCheckWidget';
import type { AuthAttempt } from './use-auth-attempt';
import type { AuthFormState } from './use-auth-form';

export interface ForgotPasswordFormProps {
  readonly form: AuthFormState;
  readonly attempt: AuthAttempt;
}

export function ForgotPasswordForm({ form, attempt }: ForgotPasswordFormProps) {
  const { auth } = useLanguage().t;
  const texts = auth.forgotPassword;
  const back = (
    <Button variant="ghost" size="lg" icon={<ArrowLeft />} onClick={() => form.changeMode('signin')}>
      {texts.backToSignIn}
    </Button>
  );
  if (form.isResetSent) {
    return (
      <>
        <FormDialogHeader
          icon={MailCheck}
          iconClassName="text-success"
          title={texts.emailSent}
          description={texts.checkInbox}
        />
        {back}
      </>
    );
  }
  return (
    <>
      <FormDialogHeader icon={KeyRound} title={texts.title} description={texts.description} />
      <form
        noValidate
        className="flex flex-col"
        onSubmit={(event) => {
          event.preventDefault();
          void form.requestReset();
        }}
      >
        <Field
          label={auth.email}
          type="email"
          autoComplete="email"
          placeholder={auth.emailPlaceholder}
          required
          autoFocus
          readOnly={attempt.isLoading}
          value={form.email}
          onChange={(event) => form.setEmail(event.target.value)}
        />
        <div className="min-h-13.5 py-2.5">{attempt.error !== null && <Notice>{attempt.error}</Notice>}</div>
        <BotCheckWidget botCheck={attempt.botCheck} />
        <Button
          type="submit"
          variant="primary"
          size="action"
          busy={attempt.isLoading}
          disabled={!attempt.isLoading && !form.canRequestReset}
          className="mb-2"
        >
          {texts.sendResetLink}
        </Button>
        {back}
      </form>
    </>
  );
}
