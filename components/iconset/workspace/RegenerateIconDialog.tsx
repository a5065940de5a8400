import { useState } from 'react';
import { useStore } from 'zustand';
import { getIconSetCellMedia } from '@/client/iconset/sheets';
import { regenerateIconSetItem } from '@/client/iconset/workspace/regenerate-item';
import type { WorkspaceSession } from '@/client/iconset/workspace/session';
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button,
} from '@/components/ui';
import { fillPlaceholders } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { pickIconSetModel } from '@/lib/icon-set/icon-set-models';
import { describeError } from '@/lib/utils/describe-error';
import { useIconSetTexts } from '../use-icon-set-texts';
import { getModelPrice } from './brief';

export interface RegenerateIconDialogProps {
  readonly session: WorkspaceSession;
  readonly target: IconSetCrop | null;
  /** The form's. Another is taken when it doesn't draw the icon's format. */
  readonly model: string | undefined;
  readonly balance: number | null;
  readonly onSignIn: () => void;
  readonly onCredits: () => void;
  readonly onClose: () => void;
}

/** Says what a new picture costs before it is ordered. */
export function RegenerateIconDialog({ session, target, onClose, ...rest }: RegenerateIconDialogProps) {
  const [isRunning, setIsRunning] = useState(false);
  return (
    <AlertDialog open={target !== null} onOpenChange={(isOpen) => !isOpen && !isRunning && onClose()}>
      <AlertDialogContent>
        {target && (
          <Question
            {...rest}
            session={session}
            target={target}
            isRunning={isRunning}
            onRunningChange={setIsRunning}
            onClose={onClose}
          />
        )}
      </AlertDialogContent>
    </AlertDialog>
  );
}

interface QuestionProps extends RegenerateIconDialogProps {
  readonly target: IconSetCrop;
  readonly isRunning: boolean;
  readonly onRunningChange: (isRunning: boolean) => void;
}

function Question(props: QuestionProps) {
  const { session, target, model: wanted, balance, isRunning, onRunningChange, onClose } = props;
  const t = useIconSetTexts();
  const [error, setError] = useState<string | null>(null);
  const { models, areModelsLoading, openSet } = useStore(session.store);
  const sheet = openSet?.sheets.find(({ id }) => id === target.sourceId);
  const index = target.sourceIndex;
  const isSvg =
    sheet && index !== undefined && openSet
      ? getIconSetCellMedia(openSet.sheets, sheet, index).outputFormat === 'svg'
      : target.nativeSvg;
  const model = pickIconSetModel(
    models.map(({ id }) => id),
    isSvg ? 'svg' : 'png',
    wanted,
  );
  const price = getModelPrice(models, model);

  const confirm = async () => {
    if (isRunning || areModelsLoading || !model || price === null) return;
    if (!session.userId) return props.onSignIn();
    if (balance === null || balance < price) return props.onCredits();
    if (!sheet || index === undefined) return;
    onRunningChange(true);
    setError(null);
    const { signal } = session.lifetime;
    try {
      await regenerateIconSetItem(session, { sheet, index, model, price, texts: t });
      onClose();
    } catch (failure) {
      if (!signal.aborted) setError(describeError(failure));
    } finally {
      onRunningChange(false);
    }
  };
  return (
    <>
      <AlertDialogHeader>
        <AlertDialogTitle>
          {t.regenerate}: {target.name}
        </AlertDialogTitle>
        <AlertDialogDescription>
          {fillPlaceholders(t.regenerateCost, { amount: formatCreditUnits(price ?? 0) })}
        </AlertDialogDescription>
        {error && (
          <p role="alert" className="mt-2 break-words text-destructive">
            {error}
          </p>
        )}
      </AlertDialogHeader>
      <AlertDialogFooter>
        <AlertDialogCancel disabled={isRunning}>{t.cancel}</AlertDialogCancel>
        <Button variant="tonal" size="lg" disabled={isRunning} busy={isRunning} onClick={confirm}>
          {isRunning ? t.generating : t.regenerate}
        </Button>
      </AlertDialogFooter>
    </>
  );
}
