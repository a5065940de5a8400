import { AlertDialog as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { Button, type ButtonProps } from './Button';
import { DialogFooter, DialogHeader } from './Dialog';
import { FloatLevel, IN_DIALOG } from './float-level';
import { dialogLook } from './look';
import { SpotlightBackdrop } from './SpotlightBackdrop';
import { useDialogFocus } from './use-dialog-focus';

export const AlertDialog = Toolkit.Root;
export const AlertDialogTrigger = Toolkit.Trigger;
export const AlertDialogHeader = DialogHeader;
export const AlertDialogFooter = DialogFooter;

export interface AlertDialogContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** To open over another dialog: `z-(--z-dialog)` here and `z-(--z-over-dialog)` in `className`. */
  overlayClassName?: string;
}

/** A question that must be answered: it has no close button, and clicks outside don't close it. */
export function AlertDialogContent({ overlayClassName, className, children, ...props }: AlertDialogContentProps) {
  const focus = useDialogFocus(props);
  return (
    <Toolkit.Portal>
      <Toolkit.Overlay data-modal-ground className={cn(dialogLook.overlay, overlayClassName)} />
      <Toolkit.Content className={cn(dialogLook.panel, 'max-w-110', className)} {...props} {...focus}>
        <SpotlightBackdrop intensity="subtle" className="-z-1" />
        <FloatLevel value={IN_DIALOG}>{children}</FloatLevel>
      </Toolkit.Content>
    </Toolkit.Portal>
  );
}

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Toolkit.Title>) {
  return <Toolkit.Title className={cn('font-semibold text-fg text-title leading-5.5', className)} {...props} />;
}

export function AlertDialogDescription({ className, ...props }: ComponentProps<typeof Toolkit.Description>) {
  return <Toolkit.Description className={cn('text-body text-fg-muted', className)} {...props} />;
}

/** Closes the dialog, unless its click calls `preventDefault`. */
export function AlertDialogAction({ variant = 'primary', size = 'lg', ...props }: ButtonProps) {
  return (
    <Toolkit.Action asChild>
      <Button variant={variant} size={size} {...props} />
    </Toolkit.Action>
  );
}

export function AlertDialogCancel({ variant = 'secondary', size = 'lg', ...props }: ButtonProps) {
  return (
    <Toolkit.Cancel asChild>
      <Button variant={variant} size={size} {...props} />
    </Toolkit.Cancel>
  );
}
