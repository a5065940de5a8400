import type { ReactNode } from 'react';
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from './AlertDialog';
import { Button, type ButtonVariant } from './Button';

export interface ConfirmDialogProps {
  readonly open: boolean;
  readonly title: ReactNode;
  readonly description: ReactNode;
  readonly cancel: string;
  readonly confirm: string;
  readonly variant?: ButtonVariant;
  /** Set while the confirmed work is in progress: the dialog can't be closed meanwhile. */
  readonly isBusy: boolean;
  /** Set when the dialog opens over another one. */
  readonly isOverDialog?: boolean;
  /** Doesn't close the dialog: the caller does, once the work is done. */
  readonly onConfirm: () => void;
  readonly onClose: () => void;
  /** Between description and buttons. */
  readonly children?: ReactNode;
}

/** Asks before something that can't be undone, or that costs credits. */
export function ConfirmDialog({
  open,
  title,
  description,
  cancel,
  confirm,
  variant = 'destructive',
  isBusy,
  isOverDialog = false,
  onConfirm,
  onClose,
  children,
}: ConfirmDialogProps) {
  const level = isOverDialog ? 'z-(--z-over-dialog)' : undefined;
  return (
    <AlertDialog open={open} onOpenChange={(isOpen) => !isOpen && !isBusy && onClose()}>
      <AlertDialogContent overlayClassName={level} className={level}>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{description}</AlertDialogDescription>
        </AlertDialogHeader>
        {children}
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isBusy}>{cancel}</AlertDialogCancel>
          {/* Otherwise a held key would also confirm what the first press brings up, such as a new price. */}
          <Button variant={variant} size="lg" hasCooldown disabled={isBusy} busy={isBusy} onClick={onConfirm}>
            {confirm}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
