import { X } from 'lucide-react';
import { Dialog as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { InDialog } from './in-dialog';
import { dialogLook } from './look';
import { SpotlightBackdrop } from './SpotlightBackdrop';

export const Dialog = Toolkit.Root;
export const DialogTrigger = Toolkit.Trigger;
export const DialogClose = Toolkit.Close;

export interface DialogContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** For dialogs that close by their own buttons. */
  hideCloseButton?: boolean;
  /** Over another dialog: `z-(--z-over-dialog)`, here and in `className`. */
  overlayClassName?: string;
}

export function DialogContent({
  hideCloseButton = false,
  overlayClassName,
  className,
  children,
  onOpenAutoFocus,
  ...props
}: DialogContentProps) {
  return (
    <Toolkit.Portal>
      <Toolkit.Overlay className={cn(dialogLook.overlay, overlayClassName)} />
      <Toolkit.Content
        className={cn(dialogLook.panel, className)}
        onOpenAutoFocus={(event) => {
          onOpenAutoFocus?.(event);
          if (event.defaultPrevented) beginTabbingAt(event.currentTarget);
        }}
        {...props}
      >
        <SpotlightBackdrop intensity="subtle" className="-z-1" />
        <InDialog value={true}>{children}</InDialog>
        {!hideCloseButton && (
          <Toolkit.Close
            tabIndex={-1}
            className="absolute top-4 right-4 z-10 flex size-6 items-center justify-center rounded-full opacity-70 transition-opacity hover:opacity-100"
          >
            <X className="size-4" />
            <span className="sr-only">Close</span>
          </Toolkit.Close>
        )}
      </Toolkit.Content>
    </Toolkit.Portal>
  );
}

/** Where nothing in a dialog takes the focus, the first Tab would lead to the page behind it. */
function beginTabbingAt(panel: EventTarget | null): void {
  if (!(panel instanceof HTMLElement)) return;
  panel.focus({ preventScroll: true });
  panel.blur();
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-0.5 text-center sm:text-left', className)} {...props} />;
}
DialogHeader.displayName = 'DialogHeader';

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col-reverse gap-2 sm:flex-row sm:justify-end', className)} {...props} />;
}
DialogFooter.displayName = 'DialogFooter';

export function DialogTitle({ className, ...props }: ComponentProps<typeof Toolkit.Title>) {
  return <Toolkit.Title className={cn('font-semibold text-fg text-title leading-5.5', className)} {...props} />;
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Toolkit.Description>) {
  return <Toolkit.Description className={cn('text-body text-fg-muted', className)} {...props} />;
}
