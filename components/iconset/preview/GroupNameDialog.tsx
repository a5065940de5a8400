import { type FormEvent, useState } from 'react';
import { Button, Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle, Input } from '@/components/ui';
import type { IconSetGroup } from '@/lib/icon-set/groups';
import { useIconSetTexts } from '../use-icon-set-texts';

export interface GroupNameDialogProps {
  /** The group to rename, or null for a new one. */
  readonly group: IconSetGroup | null;
  readonly disabled: boolean;
  /** Called with the trimmed name. */
  readonly onConfirm: (name: string) => void;
  readonly onClose: () => void;
}

export function GroupNameDialog({ group, disabled, onConfirm, onClose }: GroupNameDialogProps) {
  const t = useIconSetTexts();
  const [name, setName] = useState(group?.name ?? '');
  const trimmed = name.trim();
  const isReady = trimmed !== '' && !disabled;
  const confirm = (event: FormEvent) => {
    event.preventDefault();
    if (!isReady) return;
    onConfirm(trimmed);
    onClose();
  };
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent aria-describedby={undefined} className="sm:max-w-100">
        <form className="contents" onSubmit={confirm}>
          <DialogHeader>
            <DialogTitle>{group ? t.renameGroup : t.newGroup}</DialogTitle>
          </DialogHeader>
          <Input
            size="lg"
            autoComplete="off"
            aria-label={t.groupName}
            placeholder={t.groupName}
            maxLength={48}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
          <DialogFooter>
            <Button size="lg" onClick={onClose}>
              {t.cancel}
            </Button>
            <Button type="submit" variant="primary" size="lg" disabled={!isReady}>
              {group ? t.save : t.createGroup}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
