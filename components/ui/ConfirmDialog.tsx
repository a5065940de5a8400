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
  /** What was confirmed is under way: nothing closes the dialog meanwhile. */
  readonly isBusy: boolean;
  /** It lies over another dialog. */
  readonly isOverDialog?: boolean;
  /** Stays open: the caller closes it once the work is done. */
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
          {/* A key that is held would also accept what the first press is told, such as a new price. */}
          <Button variant={variant} size="lg" pressedOnce disabled={isBusy} busy={isBusy} onClick={onConfirm}>
            {confirm}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
