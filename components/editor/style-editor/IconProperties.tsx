import { memo } from 'react';
import { NumberField, Section, SliderRow, SliderTile } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { ICON_ADJUSTMENT_RANGES, type IconAdjustments } from '@/lib/generator/icon-adjustments';
import { FieldGroup } from '../style-fields/FieldGroup';
import type { ChangeStyle } from './change-style';

const adjustmentNames = [
  'brightness',
  'contrast',
  'saturation',
  'opacity',
] as const satisfies (keyof IconAdjustments)[];

interface IconPropertiesProps {
  scale: number;
  adjustments: IconAdjustments;
  change: ChangeStyle;
}

export const IconProperties = memo(function IconProperties({ scale, adjustments, change }: IconPropertiesProps) {
  const t = useLanguage().t.iconGenerator.styleEditor;
  const setScale = (iconScale: number) => change({ iconScale });
  return (
    <Section title={t.sections.iconProperties}>
      <SliderRow label={t.scale} value={scale} max={200} neutral={100} onChange={setScale}>
        <NumberField label={t.scale} unit="%" value={scale} onValueChange={setScale} />
      </SliderRow>
      <FieldGroup title={t.adjustments.title}>
        <div className="grid grid-cols-2 gap-x-5 gap-y-1">
          {adjustmentNames.map((name) => {
            const field = { ...ICON_ADJUSTMENT_RANGES[name], value: adjustments[name] };
            const label = t.adjustments[name];
            const set = (value: number) => change({ iconAdjustments: { ...adjustments, [name]: value } });
            return (
              <SliderTile key={name} label={label} neutral={name === 'opacity' ? 0 : 100} onChange={set} {...field}>
                <NumberField label={label} unit="%" notANumber="ignore" onValueChange={set} {...field} />
              </SliderTile>
            );
          })}
        </div>
      </FieldGroup>
    </Section>
  );
});
