/*
 * Puts the question of whether to revoke a code into the general confirmation dialog, with a note
 * about the quota where it applies. It holds no state: the parent opens it, performs the request
 * and closes it.
 */
import { ConfirmDialog } from '@/components/ui';
import { useLanguage } from '@/i18n';

export interface RevokeConfirmationProps {
  readonly open: boolean;
  /** Set when the user may create another code instead. */
  readonly restoresQuota: boolean;
  readonly isRevoking: boolean;
  /**
   * Called for each way of closing the dialog without confirming.
   */
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

export function RevokeConfirmation({ open, restoresQuota, isRevoking, onCancel, onConfirm }: RevokeConfirmationProps) {
  const { common, invitation } = useLanguage().t;
  const texts = invitation.revoke;
  return (
    <ConfirmDialog
      open={open}
      title={texts.confirmTitle}
      description={
        <>
          {texts.confirmDescription}
          {restoresQuota && <span className="mt-2 block">{texts.quotaRestore}</span>}
        </>
      }
      cancel={common.cancel}
      confirm={texts.confirm}
      isBusy={isRevoking}
      isOverDialog
      onConfirm={onConfirm}
      onClose={onCancel}
    />
  );
}
