import { Check, Coins, ImageUpscale } from 'lucide-react';
import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiUpscaleModel } from '@/lib/ai/model-types';
import { costMultiplierToCreditUnits, formatCreditUnits } from '@/lib/billing/credit-units';
import { useCreditsStore } from '@/stores/credits';
import { SpendButton } from '../SpendButton';
import { formatScaleFactor } from './scale-factors';

interface UpscaleFooterProps {
  readonly model: AiUpscaleModel;
  readonly scaleFactor: string | null;
  /** Set when the image can't be enlarged any further. */
  readonly isAtMaximum: boolean;
  readonly isUpscaling: boolean;
  readonly result: 'new' | 'earlier' | null;
  readonly error: string | null;
  readonly onUpscale: () => void;
  readonly onApply: () => void;
  readonly onOpenCreditsDialog: () => void;
}

/** Shows the result or the error, and the button for the next step. */
export function UpscaleFooter({
  model,
  scaleFactor,
  isAtMaximum,
  isUpscaling,
  result,
  error,
  onUpscale,
  onApply,
  onOpenCreditsDialog,
}: UpscaleFooterProps) {
  const t = useLanguage().t.upscale;
  const message = result === 'new' ? t.success : t.existingUpscale;
  return (
    <>
      {result && (
        <Notice variant="success">
          <p className="font-medium">{message.title}</p>
          <p className="text-fg-muted">{message.description}</p>
        </Notice>
      )}
      {error && <Notice>{error}</Notice>}
      {result && (
        <Button
          variant="primary"
          size="action"
          icon={<Check />}
          hasCooldown // repeated clicks on "Upscaling..." land here
          onClick={onApply}
        >
          {t.buttons.apply}
        </Button>
      )}
      {(error || !result) && (
        <SpendButton
          cost={costMultiplierToCreditUnits(model.costMultiplier)}
          costCard={<UpscaleCost model={model} scaleFactor={scaleFactor} />}
          hidesCost={error !== null}
          variant={result ? 'secondary' : 'tonal'}
          size="action"
          icon={<ImageUpscale />}
          busy={isUpscaling}
          disabled={isAtMaximum}
          onClick={onUpscale}
          onOpenCreditsDialog={onOpenCreditsDialog}
        >
          {isUpscaling ? t.processing : isAtMaximum ? t.errors.maxResolution : t.buttons.upscale}
        </SpendButton>
      )}
    </>
  );
}

function UpscaleCost({ model, scaleFactor }: Pick<UpscaleFooterProps, 'model' | 'scaleFactor'>) {
  const t = useLanguage().t.upscale;
  const balance = useCreditsStore((state) => state.balance);
  const rows = [
    [t.model, model.name],
    [t.scaleFactor, scaleFactor && formatScaleFactor(scaleFactor)],
    [t.costInfo.balance, balance !== null && formatCreditUnits(balance)],
  ] as const;
  return (
    <>
      <div className="flex items-center gap-1.5 font-semibold">
        <span className="mr-auto">{t.costInfo.title}</span>
        <Coins className="size-3.5 text-fg-muted" />
        <span className="tabular-nums">{formatCreditUnits(costMultiplierToCreditUnits(model.costMultiplier))}</span>
        <span className="font-normal text-fg-muted">{t.costInfo.perImage}</span>
      </div>
      <dl className="mt-2 grid grid-cols-[1fr_auto] gap-y-0.5 border-line border-t pt-2">
        {rows.map(
          ([name, value]) =>
            value && (
              <div key={name} className="contents">
                <dt className="text-fg-muted">{name}</dt>
                <dd className="text-right tabular-nums">{value}</dd>
              </div>
            ),
        )}
      </dl>
    </>
  );
}
