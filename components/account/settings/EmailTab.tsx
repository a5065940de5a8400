import { useEffect } from 'react';
import { refetchSession } from '@/client/account/auth-session';
import { Button, Notice, Separator } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';
import { useSessionUser } from '@/stores/session';
import { NoticeText, SettingsTab } from './SettingsTab';
import type { VerificationEmail } from './use-verification-email';

interface EmailTabProps {
  readonly verification: VerificationEmail;
  readonly onChangeEmail: () => void;
}

export function EmailTab({ verification, onChangeEmail }: EmailTabProps) {
  const { common, userSettings } = useLanguage().t;
  const texts = userSettings.email;
  const user = useSessionUser();
  useSessionRefresh();
  return (
    <SettingsTab>
      <div className="flex min-h-control-sm items-center justify-between gap-3">
        <h3 className="text-body text-fg-muted">{texts.emailAddress}</h3>
        <Button size="sm" onClick={onChangeEmail}>
          {common.change}
        </Button>
      </div>
      <p className="mt-1 select-text break-all font-mono text-body text-fg">{user?.email}</p>
      <Separator className="my-4" />
      <h3 className="mb-2 text-body text-fg-muted">{texts.verificationStatus}</h3>
      {user?.emailVerified ? (
        <Notice variant="success">
          <NoticeText title={texts.verified}>{texts.verifiedDescription}</NoticeText>
        </Notice>
      ) : (
        <Unverified {...verification} />
      )}
    </SettingsTab>
  );
}

/** Refreshes the session: the user may confirm a new e-mail address in the browser while this tab is open. */
function useSessionRefresh(): void {
  useEffect(() => {
    const refresh = () => {
      refetchSession().catch((error) => console.warn('Failed to refresh the session:', error));
    };
    refresh();
    window.addEventListener('focus', refresh);
    return () => window.removeEventListener('focus', refresh);
  }, []);
}

function Unverified({ isSending, waitSeconds, send }: VerificationEmail) {
  const texts = useLanguage().t.userSettings.email;
  const waitText = waitSeconds > 0 && fillPlaceholders(texts.resendCooldown, { seconds: waitSeconds });
  return (
    <div className="flex flex-col items-start gap-2">
      <Notice variant="warning" className="w-full">
        <NoticeText title={texts.notVerified}>{texts.notVerifiedDescription}</NoticeText>
      </Notice>
      <Notice variant="info" className="w-full">
        <NoticeText title={texts.checkSpam}>{texts.checkSpamDescription}</NoticeText>
      </Notice>
      <Button
        size="lg"
        busy={isSending}
        disabled={waitSeconds > 0}
        className="mt-1 tabular-nums"
        onClick={() => void send()}
      >
        {isSending ? texts.sending : waitText || texts.resendVerification}
      </Button>
    </div>
  );
}
