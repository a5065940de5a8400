import { memo, useId } from 'react';
import { Ellipsis, NumberField, SliderRow, Switch } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { BackgroundLayer } from '@/lib/generator/processing-options';
import { FieldGroup } from '../style-fields/FieldGroup';
import { OffsetRow } from '../style-fields/OffsetRow';

interface LayerTransformProps extends Pick<BackgroundLayer, 'margin' | 'rotation' | 'clipIcon'> {
  x?: number;
  y?: number;
  change: (fields: Partial<BackgroundLayer>) => void;
}

export const LayerTransform = memo(function LayerTransform(props: LayerTransformProps) {
  const { margin, rotation, x, y, clipIcon, change } = props;
  const t = useLanguage().t.iconGenerator.backgroundEditor;
  const switchId = useId();
  const setMargin = (next: number) => change({ margin: next });
  const setRotation = (next: number) => change({ rotation: next });
  const turn = { min: 0, max: 360, value: rotation };
  return (
    <FieldGroup title={t.layoutTransform}>
      <SliderRow label={t.margin} value={margin} max={50} onChange={setMargin}>
        <NumberField label={t.margin} unit="%" min={0} max={50} value={margin} onValueChange={setMargin} />
      </SliderRow>
      <SliderRow label={t.rotation} onChange={setRotation} {...turn}>
        <NumberField label={t.rotation} unit="°" outOfRange="wrap" onValueChange={setRotation} {...turn} />
      </SliderRow>
      <OffsetRow label={t.positionOffset} offset={{ x, y }} onChange={(offset) => change({ offset })} />
      <div className="mt-1.5 flex items-center gap-3">
        <label htmlFor={switchId} className="min-w-0 flex-1">
          <Ellipsis>{t.clipIcon.label}</Ellipsis>
          <span className="block text-fg-faint text-meta">{t.clipIcon.description}</span>
        </label>
        <Switch id={switchId} checked={clipIcon} onCheckedChange={(next) => change({ clipIcon: next })} />
      </div>
    </FieldGroup>
  );
});
