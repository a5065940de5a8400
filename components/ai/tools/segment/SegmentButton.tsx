import { Coins, TriangleAlert, Wallet } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, type ButtonSize, HoverCard, HoverCardContent, HoverCardTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiSegmentationModel } from '@/lib/ai/model-types';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import { cn } from '@/lib/utils/cn';
import { useCreditsStore } from '@/stores/credits';
import { getSegmentCost } from './segmentation';

interface SegmentButtonProps {
  readonly model: AiSegmentationModel;
  readonly numLayers: number;
  readonly size: ButtonSize;
  readonly icon?: ReactNode;
  readonly busy: boolean;
  readonly onClick: () => void;
  readonly onOpenCreditsDialog: () => void;
  /** What it says while it isn't to top up. */
  readonly children: string;
}

/** Takes the image apart for credits, or leads to them when there aren't enough. */
export function SegmentButton({
  model,
  numLayers,
  size,
  icon,
  busy,
  onClick,
  onOpenCreditsDialog,
  children,
}: SegmentButtonProps) {
  const { topUpButton } = useLanguage().t.credits.dialog;
  const cost = getSegmentCost(model, numLayers);
  const isBroke = useCreditsStore(({ balance }) => balance !== null && balance < cost) && !busy;
  return (
    <HoverCard openDelay={200} closeDelay={0}>
      <HoverCardTrigger asChild>
        <Button
          variant={isBroke ? 'secondary' : 'tonal'}
          size={size}
          className="w-full [&>span:last-child]:absolute [&>span:last-child]:right-3"
          icon={isBroke ? <Wallet /> : icon}
          price={isBroke || busy ? undefined : formatCreditUnits(cost)}
          busy={busy}
          onClick={isBroke ? onOpenCreditsDialog : onClick}
        >
          {isBroke ? topUpButton : children}
        </Button>
      </HoverCardTrigger>
      <HoverCardContent side="top" className="w-(--radix-hover-card-trigger-width) max-w-none">
        <SegmentCost model={model} numLayers={numLayers} />
      </HoverCardContent>
    </HoverCard>
  );
}

function SegmentCost({ model, numLayers }: Pick<SegmentButtonProps, 'model' | 'numLayers'>) {
  const t = useLanguage().t.segment;
  const total = getSegmentCost(model, numLayers);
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
