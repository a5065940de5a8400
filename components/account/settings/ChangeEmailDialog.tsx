import { Mail, MailCheck } from 'lucide-react';
import { useState } from 'react';
import { authClient } from '@/client/account/auth-client';
import { validateEmail } from '@/client/account/credential-rules';
import {
  EMAIL_IN_USE,
  EMAIL_VERIFIED_PATH,
  findEmailError,
  findPasswordError,
  WRONG_PASSWORD,
} from '@/client/account/email-change';
import { Button, DialogFooter, Notice, useStableCallback } from '@/components/ui';
import { getDesktopPublicUrl, isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { useSessionEmail } from '@/stores/session';
import { toast } from '@/stores/toast';
import { Field } from './Field';
import { FormDialog, FormDialogHeader } from './FormDialog';
import { useFormSubmission } from './use-form-submission';

export interface ChangeEmailDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export function ChangeEmailDialog(props: ChangeEmailDialogProps) {
  return (
    <FormDialog {...props}>
      <EmailSteps {...props} />
    </FormDialog>
  );
}

function EmailSteps({ open, onOpenChange }: ChangeEmailDialogProps) {
  const texts = useLanguage().t.userSettings.security;
  const [sentTo, setSentTo] = useState<string | null>(null);
  const close = () => onOpenChange(false);
  const showSent = useStableCallback((email: string) => {
    if (open) return setSentTo(email);
    const description = `${texts.verificationSentTo} ${email}`;
    toast({ variant: 'success', title: texts.emailChangeRequested, description });
  });
  if (sentTo !== null) return <SentStep email={sentTo} onClose={close} />;
  return <EmailForm isOpen={open} onSent={showSent} onClose={close} />;
}

const FAILURE = 'Failed to change email';

interface EmailFormProps {
  readonly isOpen: boolean;
  readonly onSent: (email: string) => void;
  readonly onClose: () => void;
}

function EmailForm({ isOpen, onSent, onClose }: EmailFormProps) {
  const { auth, common, userSettings } = useLanguage().t;
  const texts = userSettings.security;
  const currentEmail = useSessionEmail() ?? '';
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [isChecking, setChecking] = useState(false);
  const { isSubmitting, error, clearError, submit } = useFormSubmission({
    isOpen,
    title: texts.changeEmail,
    failure: FAILURE,
  });
  const rule = validateEmail(email);
  const brokenRule = rule.error && (auth.validation[rule.error] || 'Invalid email address');

  const change = async () => {
    if (brokenRule) throw new Error(brokenRule);
    if (email.toLowerCase() === currentEmail.toLowerCase()) throw new Error(texts.emailSameAsCurrent);
    setChecking(true);
    const emailError = await findEmailError(email).finally(() => setChecking(false));
    if (emailError) throw new Error(emailError === EMAIL_IN_USE ? texts.emailAlreadyInUse : emailError);
    const passwordError = await findPasswordError(password);
    if (passwordError) throw new Error(passwordError === WRONG_PASSWORD ? texts.incorrectPassword : passwordError);
    const callbackURL = isDesktopRuntime()
      ? getDesktopPublicUrl(EMAIL_VERIFIED_PATH)
      : location.origin + EMAIL_VERIFIED_PATH;
    const { error: refusal } = await authClient.changeEmail({ newEmail: email, callbackURL });
    if (refusal) {
      const isTaken = /already|exists/i.test(refusal.message);
      throw new Error(isTaken ? texts.emailAlreadyInUse : refusal.message || FAILURE);
    }
    onSent(email);
  };

  return (
    <>
      <FormDialogHeader icon={Mail} title={texts.changeEmail} description={texts.changeEmailDescription} />
      <form
        noValidate
        className="flex flex-col"
        onSubmit={(event) => {
          event.preventDefault();
          void submit(change);
        }}
      >
        <p className="text-body text-fg-muted">{texts.currentEmail}</p>
        <p className="mb-4 select-text break-all font-mono text-body text-fg">{currentEmail}</p>
        <Field
          label={texts.newEmail}
          type="email"
          autoComplete="email"
          placeholder="name@example.com"
          required
          readOnly={isSubmitting}
          value={email}
          onChange={(event) => {
            setEmail(event.target.value);
            clearError();
          }}
        />
        <p role="status" className="min-h-7 pt-1 text-destructive text-ui">
          {email !== '' && brokenRule}
        </p>
        <Field
          label={texts.confirmWithPassword}
          type="password"
          autoComplete="current-password"
          placeholder={auth.passwordPlaceholder}
          required
          readOnly={isSubmitting}
          value={password}
          onChange={(event) => {
            setPassword(event.target.value);
            clearError();
          }}
        />
        <p className="pt-1.5 text-fg-muted text-ui">{texts.passwordRequiredForEmail}</p>
        <div className="min-h-18 pt-2 pb-4">{error && <Notice>{error}</Notice>}</div>
        <DialogFooter>
          <Button size="lg" disabled={isSubmitting} onClick={onClose}>
            {common.cancel}
          </Button>
          <Button
            type="submit"
            variant="primary"
            size="lg"
            busy={isSubmitting}
            disabled={!isSubmitting && (!rule.isValid || password === '')}
          >
            {isChecking ? common.loading : texts.updateEmail}
          </Button>
        </DialogFooter>
      </form>
    </>
  );
}

function SentStep({ email, onClose }: { readonly email: string; readonly onClose: () => void }) {
  const { common, userSettings } = useLanguage().t;
  const texts = userSettings.security;
  const steps = [
    { title: texts.checkNewEmailInbox, text: texts.clickVerificationLink },
    { title: texts.emailWillBeUpdated, text: texts.afterVerification },
  ];
  return (
    <>
      <FormDialogHeader icon={MailCheck} iconClassName="text-success" title={texts.emailChangeRequested} />
      <div className="rounded-card bg-canvas px-3 py-2.5">
        <p className="text-fg-muted text-ui">{texts.verificationSentTo}</p>
        <p className="select-text break-all font-mono text-body text-fg">{email}</p>
      </div>
      <ol className="flex flex-col gap-3">
        {steps.map(({ title, text }, index) => (
          <li key={title} className="flex gap-3">
            <span className="flex size-5 shrink-0 items-center justify-center rounded-full bg-control font-medium text-fg-muted text-meta">
              {index + 1}
            </span>
            <div>
              <p className="font-medium text-body text-fg">{title}</p>
              <p className="text-pretty text-fg-muted text-ui">{text}</p>
            </div>
          </li>
        ))}
      </ol>
      <p className="text-pretty text-fg-muted text-ui">{userSettings.email.checkSpamDescription}</p>
      <DialogFooter>
        <Button variant="primary" size="lg" autoFocus onClick={onClose}>
          {common.done}
        </Button>
      </DialogFooter>
    </>
  );
}
