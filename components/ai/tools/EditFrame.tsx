import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Dialog, DialogContent, DialogDescription, DialogTitle, IconButton } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';

export interface EditFrameProps {
  readonly open: boolean;
  /** Called on Escape and on clicks outside. */
  readonly onOpenChange: (open: boolean) => void;
  /** Called by the close button. Defaults to `onOpenChange(false)`. */
  readonly onClose?: () => void;
  /** Chooses the first focus. By default, nothing gets it. */
  readonly onOpenAutoFocus?: (event: Event) => void;
  readonly icon: ReactNode;
  readonly title: string;
  /** Shown after the title. */
  readonly badge?: ReactNode;
  readonly description?: string;
  /** Shows the description only to screen readers, for when something else fills the header. */
  readonly hidesDescription?: boolean;
  /** Shown in the header, above the tools. */
  readonly tabs?: ReactNode;
  /** An `EditStage` and an `EditTools`. */
  readonly children: ReactNode;
}

/** The frame of the dialogs that edit an image, with the image on the left and its tools on the right. */
export function EditFrame({
  open,
  onOpenChange,
  onClose = () => onOpenChange(false),
  onOpenAutoFocus = (event) => event.preventDefault(),
  icon,
  title,
  badge,
  description,
  hidesDescription,
  tabs,
  children,
}: EditFrameProps) {
  const { close } = useLanguage().t.common;
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        plain
        hideCloseButton
        onOpenAutoFocus={onOpenAutoFocus}
        {...(description === undefined && { 'aria-describedby': undefined })}
        className="flex h-[85dvh] max-h-none w-[calc(85dvh+400px)] max-w-[calc(100vw-32px)] flex-col gap-0 overflow-hidden p-0 sm:p-0"
      >
        <header className="flex h-14 shrink-0 items-center border-line border-b">
          <div className="flex min-w-0 flex-1 items-center gap-2 pl-6 [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:text-fg-muted">
            {icon}
            <DialogTitle className="whitespace-nowrap">{title}</DialogTitle>
            {badge}
            {description && (
              <DialogDescription className={cn('ml-2 truncate text-ui', hidesDescription && 'sr-only')}>
                {description}
              </DialogDescription>
            )}
          </div>
          <div className={cn('flex items-center justify-between pr-3', tabs && 'w-95 pl-4')}>
            {tabs}
            <IconButton label={close} tooltip={false} icon={<X />} onClick={onClose} />
          </div>
        </header>
        <div className="flex min-h-0 flex-1">{children}</div>
      </DialogContent>
    </Dialog>
  );
}

interface ColumnProps {
  /** A row below the contents, at least 76 px tall. */
  readonly footer?: ReactNode;
  readonly children: ReactNode;
}

interface EditStageProps extends ColumnProps {
  /** Replaces the footer with something taller. */
  readonly strip?: ReactNode;
}

/** The left side of an `EditFrame`, with the image. */
export function EditStage({ footer, strip, children }: EditStageProps) {
  return (
    <div className="flex min-w-0 flex-1 flex-col bg-canvas">
      <div className="relative min-h-0 flex-1">{children}</div>
      {strip ?? <div className="flex h-19 shrink-0 items-center gap-2 px-4">{footer}</div>}
    </div>
  );
}

interface EditToolsProps extends ColumnProps {
  /** Sections below the scrolling tools, which always stay visible. */
  readonly lowerTools?: ReactNode;
}

/** The tools scroll, while the main action stays visible below them. Messages about it belong above it, in `footer`. */
export function EditTools({ lowerTools, footer, children }: EditToolsProps) {
  return (
    <div className="flex w-95 shrink-0 flex-col border-line border-l">
      <div className="min-h-0 flex-1 overflow-y-auto pt-1">{children}</div>
      {lowerTools && <div className="shrink-0 border-line border-t pt-1">{lowerTools}</div>}
      {footer && (
        <div data-dialog-foot className="flex min-h-19 shrink-0 flex-col justify-center gap-2 border-line border-t p-4">
          {footer}
        </div>
      )}
    </div>
  );
}
