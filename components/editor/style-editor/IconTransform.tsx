import { memo, useState } from 'react';
import { NumberField, Section, SliderRow } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { IconShape, PercentPoint } from '@/lib/generator/processing-options';
import { FieldGroup } from '../style-fields/FieldGroup';
import { OffsetRow } from '../style-fields/OffsetRow';
import { ShapeFields } from '../style-fields/ShapeFields';
import type { RadiusMemory } from '../style-fields/shape-memory';
import type { ChangeStyle } from './change-style';

interface IconTransformProps {
  shape: IconShape;
  radius: number;
  rotation: number;
  offset: PercentPoint;
  change: ChangeStyle;
}

export const IconTransform = memo(function IconTransform(props: IconTransformProps) {
  const { shape, radius, rotation, offset, change } = props;
  const t = useLanguage().t.iconGenerator.styleEditor;
  const [memory] = useState<RadiusMemory>(() => new Map());
  const setRotation = (iconRotation: number) => change({ iconRotation });
  return (
    <Section title={t.sections.iconTransform}>
      <FieldGroup title={t.shapeGeometry}>
        <ShapeFields
          id="icon"
          memory={memory}
          shape={shape}
          radius={radius}
          onChange={(next) => change({ iconShape: next.shape, iconBorderRadius: next.radius })}
          label={t.shapeGeometry}
          names={t.shapes}
          radiusLabel={t.shapes.radius}
        />
      </FieldGroup>
      <SliderRow label={t.transform.rotation} value={rotation} min={-360} max={360} onChange={setRotation}>
        <NumberField label={t.transform.rotation} unit="°" value={rotation} onValueChange={setRotation} />
      </SliderRow>
      <OffsetRow label={t.transform.positionOffset} offset={offset} onChange={(iconOffset) => change({ iconOffset })} />
    </Section>
  );
});
