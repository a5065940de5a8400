import { Coins } from 'lucide-react';
import type { ReactNode } from 'react';
import { useLanguage } from '@/i18n';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { useGeneratorStore } from '@/stores/generator';
import { EmailNotice } from '../EmailNotice';
import { useCatalogNames } from './catalog-names';
import { describeImageCount } from './generation-cost';

export interface GenerationCostCardProps {
  readonly isEmailVerified: boolean;
  readonly model: AiGenerationModel | undefined;
  readonly imageCount: number;
  readonly price: string | undefined;
}

/** Shows what the next click costs, and why. Users with an unverified email address are asked to verify it instead. */
export function GenerationCostCard({ isEmailVerified, model, imageCount, price }: GenerationCostCardProps) {
  const t = useLanguage().t.ai.hoverCard;
  const { getStyleName } = useCatalogNames();
  const style = useGeneratorStore((state) => state.selectedStyle);
  if (!isEmailVerified) return <EmailNotice texts={t} />;
  return (
    <div className="w-66">
      <div className="flex items-center justify-between gap-3 font-semibold text-fg">
        {t.title}
        <span className="flex items-center gap-1.5 tabular-nums">
          <Coins className="size-3.5 text-fg-muted" />
          {price}
        </span>
      </div>
      <p className="text-fg-muted">{t.estimated}</p>
      <dl className="mt-2 flex flex-col gap-1 border-line border-t pt-2">
        <Line name={t.aiModel}>{model?.name}</Line>
        <Line name={t.count}>
          {describeImageCount(imageCount, t.images)} <span className="text-fg-muted">x{model?.costMultiplier}</span>
        </Line>
        {style && <Line name={t.style}>{getStyleName(style)}</Line>}
      </dl>
    </div>
  );
}

const Line = ({ name, children }: { readonly name: string; readonly children: ReactNode }) => (
  <div className="flex justify-between gap-3">
    <dt className="shrink-0 text-fg-muted">{name}</dt>
    <dd className="text-right font-medium text-fg">{children}</dd>
  </div>
);
