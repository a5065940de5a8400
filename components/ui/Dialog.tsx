import { X } from 'lucide-react';
import { Dialog as Toolkit } from 'radix-ui';
import type { ComponentProps, UIEvent } from 'react';
import { cn } from '@/lib/utils/cn';
import { FloatLevel, IN_DIALOG } from './float-level';
import { dialogLook } from './look';
import { SpotlightBackdrop } from './SpotlightBackdrop';
import { useDialogFocus } from './use-dialog-focus';

export const Dialog = Toolkit.Root;
export const DialogTrigger = Toolkit.Trigger;
export const DialogClose = Toolkit.Close;

/** Within this time, a press outside is the second one of the double click that opened the dialog. */
const DOUBLE_CLICK_MS = 500;
let openedAt = Number.NEGATIVE_INFINITY;

export interface DialogContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** For dialogs with close buttons of their own. */
  hideCloseButton?: boolean;
  /**
   * Opaque, on a plain background and without moving lights: for dialogs in which users judge colours or drag images. A
   * blurred background would be rendered again for each frame.
   */
  plain?: boolean;
  /** To open over another dialog: `z-(--z-over-dialog)`, here and in `className`. */
  overlayClassName?: string;
}

export function DialogContent({
  hideCloseButton = false,
  plain = false,
  overlayClassName,
  className,
  children,
  ...props
}: DialogContentProps) {
  const { onOpenAutoFocus, ...focus } = useDialogFocus(props);
  return (
    <Toolkit.Portal>
      <Toolkit.Overlay
        data-modal-ground
        className={cn(dialogLook.overlay, plain && 'bg-[#000]/80 backdrop-blur-none', overlayClassName)}
      />
      <Toolkit.Content
        className={cn(dialogLook.panel, plain && 'bg-float backdrop-blur-none', className)}
        onScroll={pinCloseButton}
        {...props}
        {...focus}
        onOpenAutoFocus={(event) => {
          openedAt = performance.now();
          onOpenAutoFocus(event);
        }}
        onPointerDownOutside={(event) => {
          props.onPointerDownOutside?.(event);
          if (event.detail.originalEvent.timeStamp < openedAt + DOUBLE_CLICK_MS) event.preventDefault();
        }}
      >
        {!plain && <SpotlightBackdrop intensity="subtle" className="-z-1" />}
        <FloatLevel value={IN_DIALOG}>{children}</FloatLevel>
        {!hideCloseButton && (
          <Toolkit.Close
            tabIndex={-1}
            className="absolute top-[calc(16px+var(--scrolled,0px))] right-4 z-10 flex size-6 items-center justify-center rounded-full opacity-70 transition-opacity hover:opacity-100"
          >
            <X className="size-4" />
            <span className="sr-only">Close</span>
          </Toolkit.Close>
        )}
      </Toolkit.Content>
    </Toolkit.Portal>
  );
}

/** Keeps the close button in its corner, although it is inside the scrolling panel. */
function pinCloseButton({ currentTarget: panel }: UIEvent<HTMLElement>): void {
  panel.style.setProperty('--scrolled', `${panel.scrollTop}px`);
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-0.5 text-center sm:text-left', className)} {...props} />;
}
DialogHeader.displayName = 'DialogHeader';

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-dialog-foot
      className={cn('flex flex-col-reverse gap-2 sm:flex-row sm:justify-end', className)}
      {...props}
    />
  );
}
DialogFooter.displayName = 'DialogFooter';

export function DialogTitle({ className, ...props }: ComponentProps<typeof Toolkit.Title>) {
  return <Toolkit.Title className={cn('font-semibold text-fg text-title leading-5.5', className)} {...props} />;
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Toolkit.Description>) {
  return <Toolkit.Description className={cn('text-body text-fg-muted', className)} {...props} />;
}
