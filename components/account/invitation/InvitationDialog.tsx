/*
 * Connects the invitation parts to one hook that holds the list and performs the changes. The
 * dialog itself keeps just two pieces of state: whether the form for reusable codes is open, and
 * which code the user has asked to revoke. A click on a row's revoke button stores the code, which
 * opens the confirmation, and confirming sends the request.
 */
import { useState } from 'react';
import type { InvitationCodeRecord } from '@/client/account/invitation-codes';
import { Badge, Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { CodeList } from './CodeList';
import { QuotaPanel } from './QuotaPanel';
import { ReusableCodeForm } from './ReusableCodeForm';
import { RevokeConfirmation } from './RevokeConfirmation';
import { useInvitations } from './use-invitations';

export interface InvitationDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

/** Lets users create, copy and revoke invitation codes, with which others can sign up. */
export function InvitationDialog({ open, onOpenChange }: InvitationDialogProps) {
  const texts = useLanguage().t.invitation;
  const invitations = useInvitations(open);
  const [isFormOpen, setIsFormOpen] = useState(false);
  const [codeToRevoke, setCodeToRevoke] = useState<InvitationCodeRecord | null>(null);
  const { isSystemUser, revokingId, revoke } = invitations;
  // The list decides who is a system user, so the form also disappears if a reload says otherwise.
  const isFormShown = isSystemUser && isFormOpen;
  // Resets during rendering, so that the next opening starts without a form or question. The
  // condition is false once both are reset, which keeps React from rendering in a loop.
  if (!open && (isFormOpen || codeToRevoke)) {
    setIsFormOpen(false);
    setCodeToRevoke(null);
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-128">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            {texts.dialog.title}
            {isSystemUser && <Badge>{texts.systemUser}</Badge>}
          </DialogTitle>
          <DialogDescription>{texts.dialog.description}</DialogDescription>
        </DialogHeader>
        <QuotaPanel
          {...invitations}
          isFormShown={isFormShown}
          onToggleForm={() => setIsFormOpen(!isFormOpen)}
          onGenerate={() => invitations.generate()}
        />
        {isFormShown && (
          <ReusableCodeForm
            isGenerating={invitations.isGenerating}
            onCreate={async (request) => {
              // After a refusal the form stays open with its input, which the user can then
              // correct.
              if (await invitations.generate(request)) setIsFormOpen(false);
            }}
          />
        )}
        <CodeList {...invitations} isShort={isFormShown} onRevoke={setCodeToRevoke} />
        <RevokeConfirmation
          open={codeToRevoke !== null}
          restoresQuota={!isSystemUser}
          isRevoking={revokingId !== null}
          onCancel={() => setCodeToRevoke(null)}
          onConfirm={async () => {
            // Waits for the request, so that the question stays visible and busy until then. It
            // closes after a failure too, because the hook logs errors instead of throwing them.
            if (codeToRevoke) await revoke(codeToRevoke.id);
            setCodeToRevoke(null);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}
