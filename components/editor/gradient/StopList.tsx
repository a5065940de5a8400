import { Trash2 } from 'lucide-react';
import type { Ref } from 'react';
import { IconButton } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { type GradientStop, sortGradientStops } from '@/lib/generator/processing-options';
import { cn } from '@/lib/utils/cn';
import { getHexaAlphaPercent, hexaToRgba } from '@/lib/utils/color';
import { Swatch } from '../Swatch';
import type { Stops } from './gradient-stops';

interface StopListProps {
  ref: Ref<HTMLUListElement>;
  stops: Stops;
  selectedId: string | undefined;
  onSelect: (id: string) => void;
  /** Undefined while the gradient has only the minimum of stops. */
  onRemove?: (id: string) => void;
}

export function StopList({ ref, stops, selectedId, onSelect, onRemove }: StopListProps) {
  const t = useLanguage().t.iconGenerator.backgroundEditor.gradient;
  return (
    <section className="mt-2">
      <h4 className="flex h-control items-center text-fg-muted">{`${t.allStops} (${stops.length})`}</h4>
      <ul ref={ref} className="flex flex-col gap-0.5">
        {sortGradientStops(stops).map((stop) => (
          <li
            key={stop.id}
            className={cn(
              'flex h-row items-center rounded-control transition-colors hover:bg-control',
              stop.id === selectedId && 'bg-primary-soft hover:bg-primary-soft',
            )}
          >
            <StopButton stop={stop} selected={stop.id === selectedId} onClick={() => onSelect(stop.id)} />
            {onRemove && <IconButton label={t.deleteStop} icon={<Trash2 />} onClick={() => onRemove(stop.id)} />}
          </li>
        ))}
      </ul>
    </section>
  );
}

function StopButton({ stop, selected, onClick }: { stop: GradientStop; selected: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onClick}
      className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-control px-2 text-left"
    >
      <Swatch fill={hexaToRgba(stop.color)} />
      <span className="min-w-0 flex-1 truncate font-mono text-meta">{stop.color.toUpperCase()}</span>
      <span className="w-9 text-right text-fg-muted tabular-nums">{getHexaAlphaPercent(stop.color)}%</span>
      <span className="w-9 text-right tabular-nums">{stop.position}%</span>
    </button>
  );
}
