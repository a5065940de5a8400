import { useEffect, useState } from 'react';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { Card, Dialog, DialogContent, DialogHeader, DialogTitle, EmptyState, Notice } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { MaterialImage } from '../MaterialImage';
import { desktopHistoryToRecord } from './desktop-history-record';

export interface HistoryDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly onRestore: (record: HistoryGenerationRecord) => void;
}

const LIMIT = 500;
const TIME_FORMAT = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

/** The exports made on this device. Choosing one brings back the image, its style and the platforms. */
export function HistoryDialog({ open, onOpenChange, onRestore }: HistoryDialogProps) {
  const { history } = useLanguage().t;
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="grid-rows-[auto_minmax(0,1fr)]">
        <DialogHeader>
          <DialogTitle>{history.dialog.title}</DialogTitle>
        </DialogHeader>
        <Exports
          onChoose={(record) => {
            onRestore(record);
            onOpenChange(false);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

/** Mounted anew, and so loaded anew, with each opening. */
function Exports({ onChoose }: { readonly onChoose: (record: HistoryGenerationRecord) => void }) {
  const { history } = useLanguage().t;
  const [records, setRecords] = useState<readonly HistoryGenerationRecord[] | 'failed' | null>(null);
  useEffect(() => {
    const load = async () => {
      const entries = (await getDesktopBridge()?.history.list(LIMIT)) ?? [];
      return entries.map(desktopHistoryToRecord).sort((a, b) => b.timestamp - a.timestamp);
    };
    load().then(setRecords, (error) => {
      console.error('Failed to load local history:', error);
      setRecords('failed');
    });
  }, []);

  if (!records) return <div className="h-40" />;
  if (records === 'failed') return <Notice>{history.loadError.description}</Notice>;
  if (records.length === 0) {
    return <EmptyState title={history.emptyState.noHistory} description={history.emptyState.description} />;
  }
  return (
    <div className="-mx-2 grid max-h-[60dvh] gap-1.5 overflow-y-auto px-2">
      {records.map((record) => (
        <Card
          key={record.desktopId}
          media={
            <MaterialImage
              src={record.previewImage || record.imagePreview}
              containerClassName="checkered size-8 shrink-0 overflow-hidden rounded-chip"
              objectFit="contain"
            />
          }
          title={record.imageName}
          detail={TIME_FORMAT.format(record.timestamp)}
          selected={false}
          disabled={!record.imagePreview}
          onSelect={() => onChoose(record)}
        />
      ))}
    </div>
  );
}
