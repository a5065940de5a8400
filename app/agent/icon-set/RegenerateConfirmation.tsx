import { useState } from 'react';
import { useFailureText } from '@/components/iconset/use-icon-set-texts';
import { ConfirmDialog, Notice } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';
import { ICONSET_TEXTS } from '@/i18n/icon-set';
import type { IconSetCell } from '@/lib/icon-set/crops';

export interface PendingRegeneration {
  readonly icon: IconSetCell;
  /** Hundredths of a credit. */
  readonly cost: number;
  /** Lets the service recognise a repeated order. */
  readonly requestId: string;
}

export interface RegenerateConfirmationProps {
  readonly pending: PendingRegeneration | null;
  /** Errors are shown in this dialog because it covers the rest of the page. */
  readonly onConfirm: (pending: PendingRegeneration) => Promise<void>;
  readonly onClose: () => void;
}

/** Asks the user to accept the price before an icon is regenerated. */
export function RegenerateConfirmation({ pending, onConfirm, onClose }: RegenerateConfirmationProps) {
  const { language, t } = useLanguage();
  const texts = ICONSET_TEXTS[language];
  const describe = useFailureText();
  const [isRunning, setIsRunning] = useState(false);
  const [failure, setFailure] = useState<{ readonly pending: PendingRegeneration; readonly text: string } | null>(null);
  const confirm = async () => {
    if (!pending || isRunning) return;
    setIsRunning(true);
    setFailure(null);
    try {
      await onConfirm(pending);
    } catch (error) {
      setFailure({ pending, text: describe(error) || texts.failed });
    }
    setIsRunning(false);
  };
  return (
    <ConfirmDialog
      open={pending !== null}
      title={texts.regenerate}
      description={
        pending &&
        `${pending.icon.name} · ${fillPlaceholders(texts.regenerateCost, { amount: (pending.cost / 100).toFixed(2) })}`
      }
      cancel={t.common.cancel}
      confirm={isRunning ? texts.loading : texts.regenerate}
      variant="primary"
      isBusy={isRunning}
      onConfirm={confirm}
      onClose={() => {
        setFailure(null);
        onClose();
      }}
    >
      {failure && failure.pending.requestId === pending?.requestId && <Notice>{failure.text}</Notice>}
    </ConfirmDialog>
  );
}
