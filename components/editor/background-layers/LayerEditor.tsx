import { useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { BackgroundLayer } from '@/lib/generator/processing-options';
import { FieldGroup } from '../style-fields/FieldGroup';
import { ShapeFields } from '../style-fields/ShapeFields';
import type { RadiusMemory } from '../style-fields/shape-memory';
import { LayerFill } from './LayerFill';
import { LayerTransform } from './LayerTransform';

export interface LayerEditorProps {
  layer: BackgroundLayer;
  onChange: (id: string, fields: Partial<BackgroundLayer>) => void;
}

/**
 * The fields of the selected layer. Stays mounted on a change of layer because it remembers the values of each layer.
 */
export function LayerEditor({ layer, onChange }: LayerEditorProps) {
  const t = useLanguage().t.iconGenerator.backgroundEditor;
  const [radii] = useState<RadiusMemory>(() => new Map());
  const change = useStableCallback((fields: Partial<BackgroundLayer>) => onChange(layer.id, fields));
  return (
    <>
      <LayerFill layer={layer} change={change} />
      <FieldGroup title={t.shapeGeometry}>
        <ShapeFields
          id={layer.id}
          memory={radii}
          shape={layer.shape}
          radius={layer.borderRadius}
          onChange={({ shape, radius }) => change({ shape, borderRadius: radius })}
          label={t.shapeGeometry}
          names={t.layers.shapes}
          radiusLabel={t.radius}
        />
      </FieldGroup>
      <LayerTransform
        margin={layer.margin}
        rotation={layer.rotation}
        x={layer.offset?.x}
        y={layer.offset?.y}
        clipIcon={layer.clipIcon}
        change={change}
      />
    </>
  );
}
