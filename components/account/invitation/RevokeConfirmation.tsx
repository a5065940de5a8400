import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/components/ui';
import { useLanguage } from '@/i18n';

export interface RevokeConfirmationProps {
  readonly open: boolean;
  /** The user may make another code instead. */
  readonly restoresQuota: boolean;
  readonly isRevoking: boolean;
  readonly onCancel: () => void;
  readonly onConfirm: () => void;
}

export function RevokeConfirmation({ open, restoresQuota, isRevoking, onCancel, onConfirm }: RevokeConfirmationProps) {
  const { common, invitation } = useLanguage().t;
  const texts = invitation.revoke;
  return (
    <AlertDialog open={open} onOpenChange={(next) => !next && !isRevoking && onCancel()}>
      <AlertDialogContent overlayClassName="z-(--z-dialog)" className="z-(--z-over-dialog)">
        <AlertDialogHeader>
          <AlertDialogTitle>{texts.confirmTitle}</AlertDialogTitle>
          <AlertDialogDescription>
            {texts.confirmDescription}
            {restoresQuota && <span className="mt-2 block">{texts.quotaRestore}</span>}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isRevoking}>{common.cancel}</AlertDialogCancel>
          <AlertDialogAction
            variant="destructive"
            busy={isRevoking}
            disabled={isRevoking}
            onClick={(event) => {
              event.preventDefault(); // it closes when the service has answered
              onConfirm();
            }}
          >
            {texts.confirm}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
