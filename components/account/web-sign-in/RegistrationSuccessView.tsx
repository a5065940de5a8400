import { MailCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import { DialogDescription, DialogHeader, DialogTitle, Notice, Progress, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';

const SECONDS = 10;

export interface RegistrationSuccessViewProps {
  readonly email: string;
  /** False once the dialog closes. */
  readonly isRunning: boolean;
  readonly onEnd: () => void;
}

/** Asks the user to verify the e-mail address of the new account, and closes after a countdown. */
export function RegistrationSuccessView({ email, isRunning, onEnd }: RegistrationSuccessViewProps) {
  const texts = useLanguage().t.auth.verification;
  const [countdown, setCountdown] = useState(SECONDS);
  const end = useStableCallback(onEnd);
  useEffect(() => {
    if (!isRunning) return;
    if (countdown === 0) return end();
    const timer = setTimeout(() => setCountdown(countdown - 1), 1000);
    return () => clearTimeout(timer);
  }, [countdown, isRunning, end]);

  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2 pr-8">
          <MailCheck className="size-4.5 shrink-0 text-success" />
          {texts.registrationSuccess}
        </DialogTitle>
        <DialogDescription>{texts.welcomeMessage}</DialogDescription>
      </DialogHeader>
      <Notice variant="info">
        <p className="font-medium text-fg">{texts.verifyEmailTitle}</p>
        <p>
          {texts.sentTo} <span className="select-text break-all font-mono text-fg">{email}</span>
        </p>
        <p>{texts.checkSpam}</p>
      </Notice>
      <Progress value={(countdown / SECONDS) * 100} label={texts.registrationSuccess} color="bg-success" />
    </>
  );
}
