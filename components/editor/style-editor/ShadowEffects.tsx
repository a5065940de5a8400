import { memo } from 'react';
import { OptionCard, Row, Section, Segments, SliderRow, SliderTile, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { IconShadow } from '@/lib/generator/processing-options';
import { ColorPicker } from '../color-picker/ColorPicker';
import { FieldGroup } from '../style-fields/FieldGroup';
import type { ChangeStyle } from './change-style';

export const ShadowEffects = memo(function ShadowEffects(props: { shadow: IconShadow; change: ChangeStyle }) {
  const { shadow, change } = props;
  const t = useLanguage().t.iconGenerator.styleEditor;
  const set = (fields: Partial<IconShadow>) => change({ shadow: { ...shadow, ...fields } });
  const setColor = useStableCallback((color: string) => set({ color }));
  return (
    <Section title={t.sections.shadowEffects}>
      <OptionCard
        title={t.shadow.enable}
        checked={shadow.enabled}
        defaultOpen={shadow.enabled}
        onCheckedChange={(enabled) => set({ enabled })}
      >
        <FieldGroup title={t.shadow.type}>
          <Segments
            label={t.shadow.type}
            value={shadow.type}
            onValueChange={(type) => set({ type })}
            options={[
              { value: 'soft', label: t.shadow.types.soft },
              { value: 'long', label: t.shadow.types.long },
            ]}
            className="mb-1"
          />
        </FieldGroup>
        {shadow.type === 'soft' ? <SoftShadow shadow={shadow} set={set} /> : <LongShadow shadow={shadow} set={set} />}
        <Row label={t.shadow.color}>
          <ColorPicker label={t.shadow.color} value={shadow.color} onChange={setColor} />
        </Row>
      </OptionCard>
    </Section>
  );
});

interface ShadowFieldsProps {
  shadow: IconShadow;
  set: (fields: Partial<IconShadow>) => void;
}

function SoftShadow({ shadow, set }: ShadowFieldsProps) {
  const t = useLanguage().t.iconGenerator.styleEditor.shadow;
  const offset = { min: -50, max: 50 };
  return (
    <>
      <SliderRow label={t.blurRadius} value={shadow.blur} max={50} unit="px" onChange={(blur) => set({ blur })} />
      <div className="grid grid-cols-2 gap-x-5">
        <SliderTile {...offset} label={t.xOffset} value={shadow.offsetX} onChange={(offsetX) => set({ offsetX })} />
        <SliderTile {...offset} label={t.yOffset} value={shadow.offsetY} onChange={(offsetY) => set({ offsetY })} />
      </div>
      <SliderRow label={t.opacity} value={shadow.opacity} max={100} unit="%" onChange={(opacity) => set({ opacity })} />
    </>
  );
}

function LongShadow({ shadow, set }: ShadowFieldsProps) {
  const t = useLanguage().t.iconGenerator.styleEditor.shadow;
  return (
    <>
      <SliderRow label={t.angle} value={shadow.angle} max={360} unit="°" onChange={(angle) => set({ angle })} />
      <SliderRow label={t.length} value={shadow.length} max={100} unit="%" onChange={(length) => set({ length })} />
    </>
  );
}
