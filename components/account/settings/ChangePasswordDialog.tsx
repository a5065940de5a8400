import { RectangleEllipsis } from 'lucide-react';
import { useState } from 'react';
import { authClient } from '@/client/account/auth-client';
import { validatePassword } from '@/client/account/credential-rules';
import { findPasswordError } from '@/client/account/email-change';
import { Button, DialogFooter, Notice, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { toast } from '@/stores/toast';
import { Field } from './Field';
import { FormDialog, FormDialogHeader } from './FormDialog';
import { PasswordStrengthMeter } from './PasswordStrengthMeter';
import { useFormSubmission } from './use-form-submission';

export interface ChangePasswordDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export function ChangePasswordDialog(props: ChangePasswordDialogProps) {
  return (
    <FormDialog {...props}>
      <PasswordForm {...props} />
    </FormDialog>
  );
}

const FAILURE = 'Failed to change password';

async function changePassword(currentPassword: string, newPassword: string): Promise<void> {
  try {
    const { error } = await authClient.changePassword({ currentPassword, newPassword, revokeOtherSessions: true });
    if (error) throw new Error(error.message || FAILURE);
  } catch (error) {
    // If only the response was lost, now or earlier, the new password is valid. An unchanged one proves nothing.
    if (newPassword === currentPassword || (await findPasswordError(newPassword)) !== null) throw error;
  }
}

function PasswordForm({ open, onOpenChange }: ChangePasswordDialogProps) {
  const { auth, common, userSettings } = useLanguage().t;
  const texts = userSettings.security;
  const [current, setCurrent] = useState('');
  const [next, setNext] = useState('');
  const [repeated, setRepeated] = useState('');
  const [isStrengthShown, setStrengthShown] = useState(false);
  const { isSubmitting, error, submit } = useFormSubmission({
    isOpen: open,
    title: texts.changePassword,
    failure: FAILURE,
  });
  const rules = validatePassword(next);
  const isRepeated = next === repeated;
  const isComplete = current !== '' && next !== '' && repeated !== '' && isRepeated && rules.isValid;
  /** Does nothing if the dialog has been closed in the meantime, so that a newer form stays open. */
  const closeOwn = useStableCallback(() => open && onOpenChange(false));

  const change = async () => {
    if (!rules.isValid) throw new Error(auth.validation.passwordRequirements);
    if (!isRepeated) throw new Error(texts.passwordsDoNotMatch);
    await changePassword(current, next);
    toast({ variant: 'success', title: texts.passwordChanged, description: texts.passwordChangedDescription });
    closeOwn();
  };

  return (
    <>
      <FormDialogHeader
        icon={RectangleEllipsis}
        title={texts.changePassword}
        description={texts.changePasswordDescription}
      />
      <form
        noValidate
        className="flex flex-col"
        onSubmit={(event) => {
          event.preventDefault();
          void submit(change);
        }}
      >
        <Field
          label={texts.currentPassword}
          type="password"
          autoComplete="current-password"
          required
          readOnly={isSubmitting}
          value={current}
          onChange={(event) => setCurrent(event.target.value)}
        />
        <div className="h-4" />
        <Field
          label={texts.newPassword}
          type="password"
          autoComplete="new-password"
          required
          readOnly={isSubmitting}
          value={next}
          onFocus={() => setStrengthShown(true)}
          onChange={(event) => {
            setNext(event.target.value);
            setStrengthShown(true);
          }}
        />
        {/* Has room for all rules, so that the next field doesn't move. */}
        <div className="min-h-26 pt-2">{isStrengthShown && next !== '' && <PasswordStrengthMeter {...rules} />}</div>
        <Field
          label={texts.confirmPassword}
          type="password"
          autoComplete="new-password"
          required
          readOnly={isSubmitting}
          value={repeated}
          onChange={(event) => setRepeated(event.target.value)}
        />
        <div className="flex min-h-19 flex-col gap-2 pt-2 pb-3">
          {next !== '' && repeated !== '' && !isRepeated && (
            <p role="status" className="text-destructive text-ui">
              {texts.passwordsDoNotMatch}
            </p>
          )}
          {error && <Notice>{error}</Notice>}
        </div>
        <DialogFooter>
          <Button size="lg" disabled={isSubmitting} onClick={() => onOpenChange(false)}>
            {common.cancel}
          </Button>
          <Button type="submit" variant="primary" size="lg" busy={isSubmitting} disabled={!isComplete && !isSubmitting}>
            {texts.updatePassword}
          </Button>
        </DialogFooter>
      </form>
    </>
  );
}
