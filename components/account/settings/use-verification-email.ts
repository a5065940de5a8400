import { useEffect, useState } from 'react';
import { authClient } from '@/client/account/auth-client';
import { EMAIL_VERIFIED_PATH } from '@/client/account/email-change';
import { getDesktopPublicUrl } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { useSessionEmail } from '@/stores/session';
import { toast } from '@/stores/toast';
import { useFailureText } from './use-failure-text';

const WAIT_SECONDS = 60;

/** Requests another e-mail to verify the user's address, at most once a minute. */
export function useVerificationEmail() {
  const texts = useLanguage().t.userSettings.email;
  const describeFailure = useFailureText();
  const email = useSessionEmail() ?? '';
  const [isSending, setSending] = useState(false);
  const [waitSeconds, setWaitSeconds] = useState(0);

  useEffect(() => {
    if (waitSeconds === 0) return;
    const timer = setTimeout(() => setWaitSeconds(waitSeconds - 1), 1000);
    return () => clearTimeout(timer);
  }, [waitSeconds]);

  const send = async () => {
    setSending(true);
    try {
      const callbackURL = getDesktopPublicUrl(EMAIL_VERIFIED_PATH);
      const { error } = await authClient.sendVerificationEmail({ email, callbackURL });
      if (error && error.status !== 429) throw new Error(error.message || 'Failed to send verification email');
      setWaitSeconds(WAIT_SECONDS);
      if (error) {
        toast({ variant: 'destructive', title: texts.rateLimitTitle, description: texts.rateLimitDescription });
      } else {
        toast({
          variant: 'success',
          title: texts.verificationSent,
          description: texts.verificationSentDescription,
        });
      }
    } catch (error) {
      console.error('Failed to send verification email:', error);
      const description = describeFailure(error, texts.sendFailedDescription);
      toast({ variant: 'destructive', title: texts.sendFailed, description });
    } finally {
      setSending(false);
    }
  };

  return { isSending, waitSeconds, send };
}

export type VerificationEmail = ReturnType<typeof useVerificationEmail>;
