import { Trash2 } from 'lucide-react';
import { IconButton, SliderRow, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { type GradientStop, sortGradientStops } from '@/lib/generator/processing-options';
import { ColorPicker } from '../color-picker/ColorPicker';
import type { Stops } from './gradient-stops';

interface ActiveStopProps {
  stops: Stops;
  selected: GradientStop | undefined;
  onChange: (fields: Partial<GradientStop>) => void;
  /** Undefined while the gradient has only the minimum of stops. */
  onRemove?: () => void;
}

export function ActiveStop({ stops, selected, onChange, onRemove }: ActiveStopProps) {
  const t = useLanguage().t.iconGenerator.backgroundEditor.gradient;
  const setColor = useStableCallback((color: string) => onChange({ color }));
  const rank = selected ? sortGradientStops(stops).indexOf(selected) + 1 : 0;
  return (
    <section className="mt-3">
      <div className="mb-2 flex min-h-control items-center justify-between gap-3">
        <div className="min-w-0">
          <h4 className="font-medium">{selected ? `${t.activeStop} #${rank}` : t.noStopSelected}</h4>
          <p className="text-fg-faint text-meta">{selected ? t.activeStopDescription : t.noStopDescription}</p>
        </div>
        {onRemove && <IconButton label={t.deleteStop} icon={<Trash2 />} onClick={onRemove} className="-mr-1.5" />}
      </div>
      {selected ? (
        <>
          <ColorPicker mode="inline" label={t.stopColor} value={selected.color} onChange={setColor} />
          <SliderRow
            className="mt-1"
            label={t.stopPosition}
            value={selected.position}
            max={100}
            unit="%"
            onChange={(position) => onChange({ position })}
          />
        </>
      ) : (
        <p className="text-fg-muted">{t.selectStopPrompt}</p>
      )}
    </section>
  );
}
