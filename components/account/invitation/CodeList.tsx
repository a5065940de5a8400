/*
 * Renders the invitation codes as rows in a scrolling box of fixed height, or a spinner while they
 * load, or a notice when there are none. A row derives its look and its buttons from the code's
 * status and use count. Revoking is left to the parent, which gets the whole record and reports
 * the id in progress, while copying is handled within the row's own button.
 */
import { Check, Copy, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { InvitationCodeRecord } from '@/client/account/invitation-codes';
import { EmptyState, IconButton, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { formatCreationDate } from './code-rules';
import { InvitationStatusBadge } from './InvitationStatusBadge';

const COPIED_MS = 2000;

export interface CodeListProps {
  readonly codes: readonly InvitationCodeRecord[];
  readonly isLoading: boolean;
  /**
   * Compared with the id of each row, so that the busy state appears on the code being revoked and
   * not on the others.
   */
  readonly revokingId: string | null;
  /** Shortens the list to leave room for the form above. */
  readonly isShort: boolean;
  readonly onRevoke: (code: InvitationCodeRecord) => void;
}

export function CodeList({ codes, isLoading, revokingId, isShort, onRevoke }: CodeListProps) {
  const texts = useLanguage().t.invitation.codes;
  return (
    <section>
      <h3 className="font-semibold text-body text-fg">{texts.title}</h3>
      {/* Has its full height from the start, so that the dialog doesn't jump when the codes are loaded. */}
      <div className={cn('mt-2 flex flex-col gap-1 overflow-y-auto', isShort ? 'h-35' : 'h-70')}>
        {isLoading && <Spinner className="m-auto size-5 text-fg-muted" />}
        {!isLoading && codes.length === 0 && (
          <EmptyState title={texts.empty} description={texts.emptyDescription} className="m-auto" />
        )}
        {!isLoading &&
          codes.map((code) => (
            <CodeRow key={code.id} code={code} isRevoking={code.id === revokingId} onRevoke={() => onRevoke(code)} />
          ))}
      </div>
    </section>
  );
}

interface CodeRowProps {
  readonly code: InvitationCodeRecord;
  readonly isRevoking: boolean;
  readonly onRevoke: () => void;
}

/**
 * Offers copying for an active code, and revoking only while nobody has used it. A reusable code
 * with one use, for instance, is still active and can be copied, but has lost its revoke button.
 */
function CodeRow({ code, isRevoking, onRevoke }: CodeRowProps) {
  const { codes: texts, revoke } = useLanguage().t.invitation;
  const isActive = code.status === 'active';
  // False for an inactive code, which gets no background and so recedes behind the active ones.
  const look = isActive && (code.isReusable ? 'bg-control' : 'bg-well');
  return (
    <article
      aria-label={code.code}
      className={cn('flex shrink-0 items-center gap-1 rounded-card py-2 pr-2 pl-3', look)}
    >
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className={cn('select-text font-mono text-body', isActive ? 'text-fg' : 'text-fg-muted')}>
            {code.code}
          </span>
          <InvitationStatusBadge code={code} />
        </p>
        <p className="text-fg-muted text-ui">{`${texts.createdAt}: ${formatCreationDate(code.createdAt)}`}</p>
      </div>
      {isActive && <CopyButton text={code.code} />}
      {isActive && code.usesCount === 0 && (
        <IconButton
          label={revoke.confirm}
          icon={<Trash2 />}
          busy={isRevoking}
          disabled={isRevoking}
          className="hover:text-destructive focus-visible:text-destructive"
          onClick={onRevoke}
        />
      )}
    </article>
  );
}

function CopyButton({ text }: { readonly text: string }) {
  const texts = useLanguage().t.invitation.codes;
  const [isCopied, setIsCopied] = useState(false);
  useEffect(() => {
    // The timer starts when the state turns true. A second click within the 2000 ms leaves the
    // state unchanged, so the label returns to its normal text 2000 ms after the first copy.
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS);
    // Stops the timer if the row disappears first, for example because the list is reloaded
    // without this code.
    return () => clearTimeout(timer);
  }, [isCopied]);

  const copy = async () => {
    try {
      // The write is asynchronous and may be rejected, for example without permission. The check
      // mark therefore waits for it, and a failure leaves the copy icon in place.
      await navigator.clipboard.writeText(text);
      setIsCopied(true);
    } catch (error) {
      console.error('Failed to copy code:', error);
    }
  };
  return (
    <IconButton
      label={isCopied ? texts.copied : texts.copyCode}
      icon={isCopied ? <Check className="text-success" /> : <Copy />}
      onClick={copy}
    />
  );
}
