import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui';

interface FormDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly children: ReactNode;
}

/** A form dialog above the settings. Each opening starts empty, even while an earlier request is pending. */
export function FormDialog({ open, onOpenChange, children }: FormDialogProps) {
  const [opening, setOpening] = useState({ open, count: 0 });
  if (opening.open !== open) setOpening({ open, count: opening.count + (open ? 1 : 0) });
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent key={opening.count} overlayClassName="z-(--z-dialog)" className="z-(--z-over-dialog) max-w-108">
        {children}
      </DialogContent>
    </Dialog>
  );
}

interface FormDialogHeaderProps {
  readonly icon: LucideIcon;
  readonly iconClassName?: string;
  readonly title: string;
  readonly description?: string;
}

export function FormDialogHeader({
  icon: Icon,
  iconClassName = 'text-fg-muted',
  title,
  description,
}: FormDialogHeaderProps) {
  return (
    <DialogHeader>
      <DialogTitle className="flex items-center gap-2 pr-8">
        <Icon className={`size-4.5 shrink-0 ${iconClassName}`} />
        {title}
      </DialogTitle>
      {description && <DialogDescription className="text-pretty">{description}</DialogDescription>}
    </DialogHeader>
  );
}
