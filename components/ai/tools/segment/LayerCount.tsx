import type { ReactNode } from 'react';
import { Section, Slider } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiSegmentationModel } from '@/lib/ai/model-types';

interface LayerCountProps {
  readonly title: string;
  readonly model: AiSegmentationModel;
  readonly value: number;
  readonly onChange: (value: number) => void;
  readonly disabled?: boolean;
  readonly children?: ReactNode;
}

export function LayerCount({
  title,
  model: { minLayers, maxLayers },
  value,
  onChange,
  disabled,
  children,
}: LayerCountProps) {
  const t = useLanguage().t.segment;
  return (
    <Section title={title} actions={<span className="mr-2 text-fg text-ui tabular-nums">{value}</span>}>
      <Slider
        label={t.maxLayers}
        min={minLayers}
        max={maxLayers}
        value={value}
        disabled={disabled}
        onValueChange={onChange}
      />
      <div className="flex justify-between text-fg-muted text-meta tabular-nums">
        <span>{minLayers}</span>
        <span>{maxLayers}</span>
      </div>
      <p className="mt-1 text-fg-muted text-meta">{t.maxLayersHint}</p>
      {children}
    </Section>
  );
}
