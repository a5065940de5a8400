import { X } from 'lucide-react';
import { useEffect } from 'react';
import { IconButton, Notice, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';

const SHOWN_MS = 5000;

interface FadingErrorProps {
  readonly error: string;
  readonly onClear: () => void;
}

/** An error message that disappears after a few seconds. */
export function FadingError({ error, onClear }: FadingErrorProps) {
  const { close } = useLanguage().t.common;
  const clear = useStableCallback(onClear);
  // A new error restarts the timer.
  useEffect(() => {
    const timer = setTimeout(clear, SHOWN_MS);
    return () => clearTimeout(timer);
  }, [error, clear]);
  return (
    <Notice className="items-start">
      <div className="flex gap-2">
        <span className="min-w-0 flex-1">{error}</span>
        <IconButton
          size="sm"
          label={close}
          tooltip={false}
          icon={<X />}
          className="-my-1 -mr-1.5 text-destructive"
          onClick={onClear}
        />
      </div>
    </Notice>
  );
}
