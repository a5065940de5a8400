/*
 * Shows the image in the middle of the stage, with the pointer tools on top of it. The component
 * measures its own area, works out a size that fits, and hands that one size to both the canvas
 * and the tools, so that they agree on how many image pixels a screen pixel covers. The canvas
 * draws the stored pixels at display resolution and applies the adjustments to that drawing, while
 * the pixels in the store stay unadjusted.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { type AreaSize, keepPainted, Spinner, useClientSize } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { applyBasicAdjustments, isAdjusted } from '@/lib/image-tools/adjustments';
import { Overview } from '@/lib/image-tools/overview';
import type { ImageEdit } from './image-edit';
import { PointerTools } from './PointerTools';

/** Free space around the image. */
const MARGIN = 32;

/** The image as it would be saved, scaled down to fit but never up. */
export function EditedImage({ edit }: { readonly edit: ImageEdit }) {
  const area = useRef<HTMLDivElement>(null);
  const room = useClientSize(area);
  const image = useStore(edit.store, (state) => state.image);
  const isLoading = useStore(edit.store, (state) => state.isLoading);
  const { loading } = useLanguage().t.common;
  // Stays null until the image has loaded and the area has been measured, since a width of 0 would
  // give a useless scale.
  const size = image && room.width > 0 ? fitInto(room, image) : null;
  return (
    <div ref={area} className="absolute inset-0 flex items-center justify-center overflow-hidden">
      {size && (
        <div className="checkered-large relative shadow-stage" style={size}>
          <AdjustedImage edit={edit} size={size} />
          <PointerTools edit={edit} size={size} />
        </div>
      )}
      {isLoading && (
        <div role="status" className="flex items-center gap-2 text-fg-muted text-ui">
          <Spinner />
          {loading}
        </div>
      )}
    </div>
  );
}

function fitInto(room: AreaSize, { width, height }: AreaSize): AreaSize {
  // The margin counts on both sides: a 2000 × 1000 image in a room of 1064 × 864 gets min(1, 0.5,
  // 0.8) = 0.5.
  const scale = Math.min(1, (room.width - 2 * MARGIN) / width, (room.height - 2 * MARGIN) / height);
  // A room smaller than its margins gives a negative scale, so each side is held at 1 or more.
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** Adjusts only as many pixels as are shown, so that even large images follow a slider without delay. */
function AdjustedImage({ edit, size }: { readonly edit: ImageEdit; readonly size: AreaSize }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [overview] = useState(() => new Overview());
  const image = useStore(edit.store, (state) => state.image);
  const adjustments = useStore(edit.store, (state) => state.adjustments);
  const side = Math.max(size.width, size.height) * devicePixelRatio;
  const adjusted = useRef<ImageData>(null);

  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !image) return;
    return keepPainted(context.canvas, () => {
      const plain = overview.draw(image, side);
      const { width, height } = plain;
      // Setting a canvas size clears the canvas, so this happens only on a change. The second
      // buffer has to match the size and is dropped too.
      if (context.canvas.width !== width || context.canvas.height !== height) {
        context.canvas.width = width;
        context.canvas.height = height;
        adjusted.current = null;
      }
      if (!isAdjusted(adjustments)) return context.putImageData(plain, 0, 0);
      // Kept between paints, and separate from the plain pixels, so that adjustments start from
      // unadjusted values.
      adjusted.current ??= new ImageData(width, height);
      applyBasicAdjustments(plain.data, adjustments, adjusted.current.data);
      context.putImageData(adjusted.current, 0, 0);
    });
  }, [overview, image, adjustments, side]);

  return <canvas ref={canvas} className="size-full" />;
}
