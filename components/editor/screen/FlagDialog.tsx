import type { ReactNode } from 'react';
import { useMountOnFirstOpen } from '@/components/ui';
import { type UiDialogName, useUiStore } from '@/stores/ui';

interface DialogControl {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export interface FlagDialogProps {
  readonly name: UiDialogName;
  readonly onClose?: () => void;
  readonly children: (control: DialogControl) => ReactNode;
}

/** A dialog that any panel can open by its name. It stays mounted after the first opening, and so keeps its state. */
export function FlagDialog({ name, onClose, children }: FlagDialogProps) {
  const open = useUiStore(({ dialogs }) => dialogs[name]);
  const isMounted = useMountOnFirstOpen(open);
  if (!isMounted) return null;
  const onOpenChange = (next: boolean) => {
    const { openDialog, closeDialog } = useUiStore.getState();
    if (next) return openDialog(name);
    closeDialog(name);
    onClose?.();
  };
  return children({ open, onOpenChange });
}
