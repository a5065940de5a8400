import { Coins, TriangleAlert } from 'lucide-react';
import { useLanguage } from '@/i18n';
import type { AiSegmentationModel } from '@/lib/ai/model-types';
import { getSegmentationPrice } from '@/lib/ai/prices';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import { cn } from '@/lib/utils/cn';
import { useCreditsStore } from '@/stores/credits';
import { SpendButton, type SpendButtonProps } from '../SpendButton';

interface SegmentButtonProps extends Omit<SpendButtonProps, 'cost' | 'costCard'> {
  readonly model: AiSegmentationModel;
  readonly numLayers: number;
}

export function SegmentButton({ model, numLayers, ...button }: SegmentButtonProps) {
  return (
    <SpendButton
      cost={getSegmentationPrice(model, numLayers)}
      costCard={<SegmentCost model={model} numLayers={numLayers} />}
      {...button}
    />
  );
}

function SegmentCost({ model, numLayers }: Pick<SegmentButtonProps, 'model' | 'numLayers'>) {
  const t = useLanguage().t.segment;
  const total = getSegmentationPrice(model, numLayers);
  const isShort = useCreditsStore(({ balance }) => (balance ?? 0) < total);
  const rows = [
    [t.baseCost, model.baseCost],
    [t.layersCost.replace('{n}', String(numLayers)), numLayers * model.perLayerCost],
    [t.total, total],
  ] as const;
  return (
    <>
      <div className="flex items-center justify-between gap-3 font-semibold">
        {t.estimatedCost}
        <span className={cn('flex items-center gap-1.5 tabular-nums', isShort && 'text-warning')}>
          <Coins className="size-3.5" />
          {formatCreditUnits(total)}
        </span>
      </div>
      {isShort && (
        <p className="flex items-center gap-1.5 text-warning">
          <TriangleAlert className="size-3.5" />
          {t.errors.insufficientCredits}
        </p>
      )}
      <dl className="mt-2 grid grid-cols-[1fr_auto] gap-y-0.5 border-line border-t pt-2">
        {rows.map(([name, amount]) => (
          <div key={name} className="contents">
            <dt className="text-fg-muted">{name}</dt>
            <dd className="text-right font-medium tabular-nums">{formatCreditUnits(amount)}</dd>
          </div>
        ))}
      </dl>
    </>
  );
}
