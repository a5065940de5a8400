import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { usePointerDrag, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { GradientStop } from '@/lib/generator/processing-options';
import { writeGradientStops } from '@/lib/generator/scene/layers';
import { cn } from '@/lib/utils/cn';
import { hexaToRgba } from '@/lib/utils/color';
import { endTyping } from '../editable-text';
import { Swatch } from '../Swatch';
import type { GradientAreaProps } from './GradientArea';
import { createStopAt, findWidestGap, readPercent, type Stops, updateStop } from './gradient-stops';

interface StopBarProps extends Pick<GradientAreaProps, 'type' | 'stops'> {
  onChange: (stops: Stops) => void;
  selectedId: string | undefined;
  onSelect: (id: string) => void;
  /** Called when a drag starts. `onSelect` is only called when it ends, so that nothing scrolls under the pointer. */
  onDrag: (id: string) => void;
}

const DRAG_THRESHOLD_PX = 3;
/** A click this soon after a drag belongs to the drag. */
const CLICK_GUARD_MS = 100;

/** The stops from left to right. A click on the bar adds a stop, and dragging a handle moves one. */
export function StopBar({ type, stops, onChange, selectedId, onSelect, onDrag }: StopBarProps) {
  const t = useLanguage().t.iconGenerator.backgroundEditor.gradient;
  const bar = useRef<HTMLButtonElement>(null);
  const followPointer = usePointerDrag();
  const [dragging, setDragging] = useState(false);
  const justDragged = useRef(false);
  const clickGuardTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(clickGuardTimer.current), []);

  const moveStop = useStableCallback((id: string, clientX: number) => {
    const box = bar.current?.getBoundingClientRect();
    if (box) onChange(updateStop(stops, id, { position: readPercent(clientX, box.left, box.width) }));
  });

  const add = (event: MouseEvent<HTMLElement>) => {
    if (justDragged.current || event.detail > 1) return; // a double click adds only one stop
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const isByKey = event.detail === 0;
    const stop = createStopAt(stops, isByKey ? findWidestGap(stops) : readPercent(event.clientX, left, width));
    onChange([...stops, stop]);
    onSelect(stop.id);
  };

  const press = (event: PointerEvent, id: string) => {
    if (event.button !== 0) return;
    endTyping();
    const { clientX, clientY } = event;
    let moving = false;
    const drag = (to: globalThis.PointerEvent) => {
      const far = Math.max(Math.abs(to.clientX - clientX), Math.abs(to.clientY - clientY)) > DRAG_THRESHOLD_PX;
      if (!moving && !far) return;
      if (!moving) {
        moving = true;
        justDragged.current = true;
        clearTimeout(clickGuardTimer.current);
        setDragging(true);
        onDrag(id);
      }
      moveStop(id, to.clientX);
    };
    followPointer(event, drag, () => {
      if (!moving) return;
      setDragging(false);
      onSelect(id);
      clickGuardTimer.current = setTimeout(() => {
        justDragged.current = false;
      }, CLICK_GUARD_MS);
    });
  };

  const direction = type === 'linear-gradient' ? 'linear-gradient(90deg' : 'radial-gradient(circle at 50% 50%';
  return (
    <div className="mt-2">
      <div className="flex h-control items-center text-fg-muted">{t.colorStops}</div>
      <div className="relative h-12">
        <button
          ref={bar}
          type="button"
          data-stop-bar
          aria-label={t.colorStops}
          aria-description={t.stopBarHint}
          onClick={add}
          className={cn(
            'checkered block h-6 w-full cursor-copy overflow-hidden rounded-control outline outline-line-strong transition-[outline-color] focus-visible:outline-2 focus-visible:outline-primary focus-visible:outline-offset-2',
            dragging && 'outline-primary',
          )}
        >
          <span className="block size-full" style={{ background: `${direction}, ${writeGradientStops(stops)})` }} />
        </button>
        {stops.map((stop) => (
          <StopHandle
            key={stop.id}
            stop={stop}
            selected={stop.id === selectedId}
            onPointerDown={(event) => press(event, stop.id)}
            onClick={() => {
              if (!justDragged.current) onSelect(stop.id);
            }}
          />
        ))}
      </div>
      <p className="mt-0.5 text-fg-faint text-meta">{t.stopBarHint}</p>
    </div>
  );
}

interface StopHandleProps {
  stop: GradientStop;
  selected: boolean;
  onPointerDown: (event: PointerEvent) => void;
  onClick: () => void;
}

function StopHandle({ stop, selected, ...events }: StopHandleProps) {
  return (
    <button
      type="button"
      aria-label={`${stop.color.toUpperCase()} ${stop.position}%`}
      aria-pressed={selected}
      className={cn(
        'absolute top-5.5 flex w-5 -translate-x-1/2 cursor-ew-resize touch-none select-none flex-col items-center rounded-chip',
        selected && 'z-1',
      )}
      style={{ left: `${stop.position}%` }}
      {...events}
    >
      <span className={cn('-mb-0.75 size-2 rotate-45 bg-knob', selected && 'bg-primary')} />
      <Swatch
        fill={hexaToRgba(stop.color)}
        className={cn(
          'relative size-4 rounded-full outline-2 outline-knob outline-offset-0 transition-[scale]',
          selected && 'scale-115 outline-primary',
        )}
      />
    </button>
  );
}
