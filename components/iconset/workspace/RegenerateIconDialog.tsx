import { useState } from 'react';
import { useStore } from 'zustand';
import { isTooLow } from '@/client/ai/unclear-charge';
import { IconSetProblem } from '@/client/iconset/problem';
import { getCellName, getIconSetCellMedia, isCellDeleted } from '@/client/iconset/sheets';
import { regenerateIconSetItem } from '@/client/iconset/workspace/regenerate-item';
import type { WorkspaceSession } from '@/client/iconset/workspace/session';
import { ConfirmDialog } from '@/components/ui';
import { fillPlaceholders } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import type { IconSetCell, UnreadableIcon } from '@/lib/icon-set/crops';
import { pickIconSetModel } from '@/lib/icon-set/icon-set-models';
import { toast } from '@/stores/toast';
import { useFailureText, useIconSetTexts } from '../use-icon-set-texts';
import { getModelPrice } from './brief';

export interface RegenerateIconDialogProps {
  readonly session: WorkspaceSession;
  readonly target: IconSetCell | UnreadableIcon | null;
  /** The model selected in the form. Another one is used if it can't generate the icon's format. */
  readonly model: string | undefined;
  readonly balance: number | null;
  readonly onSignIn: () => void;
  readonly onCredits: () => void;
  readonly onClose: () => void;
}

/** Shows the price of a new image before it is ordered. */
export function RegenerateIconDialog({ target, ...props }: RegenerateIconDialogProps) {
  return target && <Question {...props} target={target} />;
}

function Question(props: RegenerateIconDialogProps & { readonly target: IconSetCell | UnreadableIcon }) {
  const { session, target, model: wanted, balance, onClose } = props;
  const t = useIconSetTexts();
  const describe = useFailureText();
  const [isRunning, setIsRunning] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { models, areModelsLoading, openSet } = useStore(session.store);
  // The sheets at the time of opening: an image that seemed lost may arrive while the dialog still offers a retry.
  const [seen] = useState(openSet?.sheets ?? []);
  const sheet = openSet?.sheets.find(({ id }) => id === target.sourceId);
  const index = target.sourceIndex;
  const media = sheet && index !== undefined && openSet ? getIconSetCellMedia(openSet.sheets, sheet, index) : null;
  const model = pickIconSetModel(
    models.map(({ id }) => id),
    media?.outputFormat === 'svg' ? 'svg' : 'png',
    wanted,
  );
  const price = getModelPrice(models, model);
  const isWholeSheet = 'isWholeSheet' in target && target.isWholeSheet;
  const names =
    isWholeSheet && sheet
      ? sheet.generationMeta.iconSet.icons.flatMap((_, place) =>
          isCellDeleted(sheet, place) ? [] : getCellName(sheet, place),
        )
      : [target.name];

  const confirm = async () => {
    if (isRunning || areModelsLoading || !model || price === null) return;
    if (!session.userId) return props.onSignIn();
    if (balance === null || isTooLow(balance, price)) return props.onCredits();
    if (!sheet || index === undefined) return;
    setIsRunning(true);
    setError(null);
    const { signal } = session.lifetime;
    try {
      await regenerateIconSetItem(session, { sheet, index, isWholeSheet, model, price, seen, texts: t });
      onClose();
    } catch (failure) {
      if (signal.aborted) return;
      if (failure instanceof IconSetProblem) {
        // Closes the dialog, which would hide the new version when it arrives.
        toast({ title: describe(failure) });
        onClose();
      } else {
        setError(describe(failure));
      }
    } finally {
      setIsRunning(false);
    }
  };
  return (
    <ConfirmDialog
      open
      title={`${t.regenerate}: ${names.join(', ')}`}
      description={fillPlaceholders(t.regenerateCost, { amount: formatCreditUnits(price ?? 0) })}
      cancel={t.cancel}
      confirm={isRunning ? t.generating : t.regenerate}
      variant="tonal"
      isBusy={isRunning}
      onConfirm={confirm}
      onClose={onClose}
    >
      {error && (
        <p role="alert" className="break-words text-destructive">
          {error}
        </p>
      )}
    </ConfirmDialog>
  );
}
