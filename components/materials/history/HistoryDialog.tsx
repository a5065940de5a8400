import { History as HistoryIcon } from 'lucide-react';
import { useRef, useState } from 'react';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { Button, Dialog, DialogContent, DialogTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { useSessionUserId } from '@/stores/session';
import { HistoryPanel } from './HistoryPanel';

export interface HistoryDialogProps {
  readonly onRestore: (record: HistoryGenerationRecord) => void;
  readonly initialOpen?: boolean;
  /** For callers that open the dialog themselves. Without it, the dialog's own button does. */
  readonly open?: boolean;
  readonly onOpenChange?: (open: boolean) => void;
  readonly hideTrigger?: boolean;
  readonly triggerClassName?: string;
}

/** The user's exports. Choosing one brings back the image, its style and the platforms. */
export function HistoryDialog(props: HistoryDialogProps) {
  const { onRestore, initialOpen = false, open, onOpenChange, hideTrigger = false, triggerClassName } = props;
  const { title } = useLanguage().t.history.dialog;
  const userId = useSessionUserId();
  const [isOpen, setIsOpen] = useState(initialOpen);
  const searchField = useRef<HTMLInputElement>(null);
  const changeOpen = (next: boolean) => {
    setIsOpen(next);
    onOpenChange?.(next);
  };
  return (
    <Dialog open={open ?? isOpen} onOpenChange={changeOpen}>
      {!hideTrigger && (
        <DialogTrigger asChild>
          <Button icon={<HistoryIcon />} aria-label={title} className={cn(triggerClassName)}>
            <span className="hidden sm:inline">{title}</span>
          </Button>
        </DialogTrigger>
      )}
      <DialogContent
        plain
        hideCloseButton
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          searchField.current?.focus();
        }}
        className="flex h-[85dvh] max-w-[min(840px,calc(100vw-32px))] flex-col gap-0 overflow-hidden p-0 sm:p-0"
      >
        {/* Remounted, and so reloaded, for each opening and each user. */}
        <HistoryPanel
          key={userId}
          searchField={searchField}
          onRestore={(record) => {
            onRestore(record);
            changeOpen(false);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}
