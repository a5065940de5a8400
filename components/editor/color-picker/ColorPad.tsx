import { type PointerEvent, useRef } from 'react';
import { usePointerDrag, useStableCallback } from '@/components/ui';
import { endTyping } from '../editable-text';
import { pickFromPad } from './picker-color';
import type { Picker } from './use-picker';

/** The pad's background: saturation increases from left to right, and lightness from bottom to top. */
const paint = (hue: number) =>
  `linear-gradient(#fff, rgb(255 255 255 / 0) 50%, rgb(0 0 0 / 0) 50%, #000), linear-gradient(to right, #808080, hsl(${hue} 100% 50%))`;

export function ColorPad({ picker, value }: { picker: Picker; value: string }) {
  const pad = useRef<HTMLDivElement>(null);
  const followPointer = usePointerDrag();
  const { hue, saturation, lightness } = picker.color;

  const pickAt = useStableCallback(({ clientX, clientY }: { clientX: number; clientY: number }) => {
    const box = pad.current?.getBoundingClientRect();
    if (!box) return;
    const x = Math.min(1, Math.max(0, (clientX - box.left) / box.width));
    const y = Math.min(1, Math.max(0, (clientY - box.top) / box.height));
    picker.pick(pickFromPad(x, y, picker.color, value));
  });
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    endTyping();
    picker.setDragging(true);
    pickAt(event);
    followPointer(event, pickAt, () => picker.setDragging(false));
  };

  return (
    <div
      ref={pad}
      data-color-pad
      onPointerDown={press}
      className="forced-color-adjust-none relative h-40 w-full cursor-crosshair touch-none select-none rounded-control"
      style={{ background: paint(hue) }}
    >
      <span
        className="pointer-events-none absolute -m-1.75 size-3.5 rounded-full border-2 border-[#fff] shadow-[0_0_0_1px_rgb(0_0_0/0.5),inset_0_0_0_1px_rgb(0_0_0/0.3)]"
        style={{ left: `${saturation}%`, top: `${100 - lightness}%` }}
      />
    </div>
  );
}
