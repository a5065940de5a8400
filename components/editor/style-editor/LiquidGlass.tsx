import { memo } from 'react';
import { OptionCard, Section, SliderRow } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { LiquidGlassOptions } from '@/lib/generator/processing-options';
import type { ChangeStyle } from './change-style';

export const LiquidGlass = memo(function LiquidGlass(props: { glass: LiquidGlassOptions; change: ChangeStyle }) {
  const { glass, change } = props;
  const t = useLanguage().t.iconGenerator.styleEditor;
  return (
    <Section title={t.sections.liquidGlass}>
      <OptionCard
        title={t.liquidGlass.enable}
        description={t.liquidGlass.description}
        checked={glass.enabled}
        defaultOpen={glass.enabled}
        onCheckedChange={(enabled) => change({ liquidGlass: { ...glass, enabled } })}
      >
        <SliderRow
          label={t.liquidGlass.intensity}
          value={glass.intensity}
          max={100}
          unit="%"
          onChange={(intensity) => change({ liquidGlass: { ...glass, intensity } })}
        />
      </OptionCard>
    </Section>
  );
});
