import type { PointerEvent, ReactNode } from 'react';
import { usePointerDrag, useStableCallback } from '@/components/ui';
import type { BackgroundLayer, PercentPoint, ProcessingOptions } from '@/lib/generator/processing-options';
import { getLayerPlacement } from '@/lib/generator/scene/layers';
import { endTyping } from '../editable-text';
import { aimGradient } from './gradient-handles';

interface GradientHandlesProps {
  readonly layer: BackgroundLayer;
  readonly options: ProcessingOptions;
  readonly onChange: (options: ProcessingOptions) => void;
  /** The stage's scale, which the labels undo to keep their size. */
  readonly scale: number;
}

/** Covers a gradient layer, so that a drag anywhere on the layer aims its gradient. */
export function GradientHandles({ layer, options, onChange, scale }: GradientHandlesProps) {
  const followPointer = usePointerDrag({ secondFinger: 'ends-drag' });
  const aim = useStableCallback((box: DOMRect, x: number, y: number) => {
    onChange(aimGradient(options, layer, box, x, y));
  });
  const start = (event: PointerEvent<HTMLDivElement>) => {
    // A right click opens the context menu and must not change the gradient.
    if (event.button === 2) return;
    event.preventDefault();
    event.stopPropagation();
    endTyping();
    const box = event.currentTarget.getBoundingClientRect();
    // A touch may be the start of a pinch, so it aims the gradient only once it moves.
    if (event.pointerType !== 'touch') aim(box, event.clientX, event.clientY);
    followPointer(event, (move) => aim(box, move.clientX, move.clientY));
  };
  const isLinear = layer.type === 'linear-gradient';
  return (
    <div
      data-gradient-handles={layer.type}
      onPointerDown={start}
      style={getLayerPlacement(layer)}
      className="z-1 cursor-crosshair touch-none select-none bg-[#000]/15 opacity-0 transition-opacity duration-(--duration-open) *:pointer-events-none hover:opacity-100 active:opacity-100"
    >
      {isLinear ? (
        <Direction angle={layer.angle || 90} scale={scale} />
      ) : (
        <Centre {...(layer.position ?? { x: 50, y: 50 })} scale={scale} />
      )}
      <Note scale={scale} className="bottom-4">
        {isLinear ? 'Drag to adjust gradient angle' : 'Drag to adjust gradient center'}
      </Note>
    </div>
  );
}

const marker =
  'absolute -translate-x-1/2 -translate-y-1/2 rounded-full border-2 border-[#fff] bg-primary shadow-[0_0_0_1px_rgb(0_0_0/0.4)]';

function Direction({ angle, scale }: { readonly angle: number; readonly scale: number }) {
  return (
    <>
      <div
        className="absolute inset-y-8 left-1/2 -ml-px w-0.5 bg-[#fff]/80 shadow-[0_0_2px_rgb(0_0_0/0.6)]"
        style={{ rotate: `${angle}deg` }}
      />
      <span className={`${marker} top-1/2 left-1/2 size-4`} />
      <Note scale={scale} className="top-4">
        {angle}°
      </Note>
    </>
  );
}

function Centre({ x, y, scale }: PercentPoint & { readonly scale: number }) {
  return (
    <div className="absolute" style={{ left: `${x}%`, top: `${y}%` }}>
      <span className={`${marker} size-6`} />
      <Note scale={scale} className="top-4">
        {x}%, {y}%
      </Note>
    </div>
  );
}

interface NoteProps {
  readonly scale: number;
  readonly className: string;
  readonly children: ReactNode;
}

function Note({ scale, className, children }: NoteProps) {
  return (
    <span
      style={{ scale: 1 / scale }}
      className={`absolute left-1/2 -translate-x-1/2 whitespace-nowrap rounded-chip bg-[#000]/60 px-1.5 py-0.5 text-[#fff] text-ui tabular-nums ${className}`}
    >
      {children}
    </span>
  );
}
