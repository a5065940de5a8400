import { useEffect, useRef, useState } from 'react';
import { Row, Segments, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { BackgroundLayer } from '@/lib/generator/processing-options';
import { ColorPicker } from '../color-picker/ColorPicker';
import { GradientStopEditor } from '../gradient/GradientStopEditor';
import { getScrollArea } from '../scroll-area';
import { FieldGroup } from '../style-fields/FieldGroup';
import { BLACK, changeFillType, type FillMemory, type FillType, rememberFill } from './fill-memory';

interface LayerFillProps {
  layer: BackgroundLayer;
  change: (fields: Partial<BackgroundLayer>) => void;
}

const SCROLL_DELAY_MS = 100;

function isInScrollArea(element: Element): boolean {
  const [box, area] = [element.getBoundingClientRect(), getScrollArea(element)];
  return box.bottom > area.top && box.top < area.bottom;
}

export function LayerFill({ layer, change }: LayerFillProps) {
  const t = useLanguage().t.iconGenerator.backgroundEditor;
  const [memories] = useState(() => new Map<string, FillMemory>());
  const group = useRef<HTMLElement>(null);
  const scrollTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(scrollTimer.current), []);

  const setColor = useStableCallback((color: string) => change({ color }));
  const setType = (type: FillType) => {
    const memory = rememberFill(memories.get(layer.id) ?? {}, layer);
    memories.set(layer.id, memory);
    change(changeFillType(layer, type, memory));
  };
  /** Scrolls to the colour picker above the list, unless it is visible: then the panel stays still. */
  const showPicker = () => {
    clearTimeout(scrollTimer.current);
    scrollTimer.current = setTimeout(() => {
      const picker = group.current?.querySelector('[data-color-pad]');
      if (!picker || isInScrollArea(picker)) return;
      const still = matchMedia('(prefers-reduced-motion: reduce)').matches;
      picker.scrollIntoView({ behavior: still ? 'instant' : 'smooth', block: 'nearest' });
    }, SCROLL_DELAY_MS);
  };

  return (
    <FieldGroup ref={group} title={t.fillType}>
      <Segments
        label={t.fillType}
        value={layer.type}
        onValueChange={setType}
        options={[
          { value: 'solid', label: t.layers.types.solid },
          { value: 'linear-gradient', label: t.layers.types.linear },
          { value: 'radial-gradient', label: t.layers.types.radial },
        ]}
      />
      {layer.type === 'solid' ? (
        <Row label={t.color} className="mt-1">
          <ColorPicker label={t.color} value={layer.color || BLACK} onChange={setColor} />
        </Row>
      ) : (
        <GradientStopEditor
          // Another layer starts with its own selected stop.
          key={layer.id}
          type={layer.type}
          stops={layer.stops ?? []}
          onChange={(stops) => change({ stops })}
          angle={layer.angle}
          position={layer.position}
          onAngleChange={(angle) => change({ angle })}
          onPositionChange={(position) => change({ position })}
          onStopSelect={showPicker}
        />
      )}
    </FieldGroup>
  );
}
