import { Mail } from 'lucide-react';

interface EmailNoticeProps {
  readonly texts: {
    readonly emailNotVerified: string;
    readonly verifyEmailWarning: string;
    readonly checkInbox: string;
  };
}

/** Shown in place of a price until the user has verified their email address. */
export function EmailNotice({ texts }: EmailNoticeProps) {
  return (
    <div className="flex w-66 gap-2.5">
      <Mail className="size-4 shrink-0 text-warning" />
      <div>
        <div className="font-semibold text-fg">{texts.emailNotVerified}</div>
        <p className="text-fg-muted">{texts.verifyEmailWarning}</p>
        <p className="mt-2 text-fg-faint text-meta">{texts.checkInbox}</p>
      </div>
    </div>
  );
}
