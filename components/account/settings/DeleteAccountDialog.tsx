import { TriangleAlert } from 'lucide-react';
import { useId } from 'react';
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Input,
  Notice,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AccountExit } from './use-account-exit';

interface DeleteAccountDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly exit: AccountExit;
}

/** Deletes the account once the user has typed its name. */
export function DeleteAccountDialog({ open, onOpenChange, exit }: DeleteAccountDialogProps) {
  const { common, userSettings } = useLanguage().t;
  const texts = userSettings.account;
  const id = useId();
  const { userName, isDeleting, confirmation, setConfirmation, canDelete, deleteForGood } = exit;
  const deleteAndClose = async () => {
    await deleteForGood();
    onOpenChange(false);
  };
  return (
    <AlertDialog open={open} onOpenChange={(next) => !isDeleting && onOpenChange(next)}>
      <AlertDialogContent overlayClassName="z-(--z-dialog)" className="z-(--z-over-dialog) max-w-108">
        <AlertDialogHeader>
          <AlertDialogTitle className="flex items-center gap-2 text-destructive">
            <TriangleAlert className="size-4.5 shrink-0" />
            {texts.deleteConfirmTitle}
          </AlertDialogTitle>
          <AlertDialogDescription className="text-pretty">{texts.deleteConfirmDescription}</AlertDialogDescription>
        </AlertDialogHeader>
        <Notice role="note">{texts.noRefundWarning}</Notice>
        <div className="flex flex-col gap-1.5">
          <label htmlFor={id} className="break-words text-body text-fg-muted">
            {texts.typeNameToConfirm} <span className="select-text font-mono text-fg">{userName}</span>
          </label>
          <Input
            id={id}
            size="lg"
            value={confirmation}
            onChange={(event) => setConfirmation(event.target.value)}
            placeholder={userName}
            readOnly={isDeleting}
            autoComplete="off"
            spellCheck={false}
            inputClassName="font-mono"
          />
        </div>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isDeleting}>{common.cancel}</AlertDialogCancel>
          <AlertDialogAction
            variant="destructive"
            busy={isDeleting}
            disabled={!canDelete && !isDeleting}
            onClick={(event) => {
              event.preventDefault(); // the dialog closes after the response
              void deleteAndClose();
            }}
          >
            {texts.confirmDelete}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
