/*
 * Lays a canvas over the image that draws the crop box or the eraser's selection and turns pointer
 * and key events into calls on the edit. Event positions are converted to image pixels first,
 * while drawing happens in screen pixels. A crop drag writes each new box to the store; an erasing
 * drag keeps its selection in the component and starts the operation at the end. Both tools share
 * one overlay, which is larger than the image on each side, and the conversion of positions takes
 * that extra border off again.
 */
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { type AreaSize, keepPainted, usePointerDrag } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { Point } from '@/lib/image-tools/magic-eraser';
import { type BasicEditCropBox, type CropHandle, dragCropBox, getCropCursor, hitTestCropHandle } from './crop-box';
import { drawCropOverlay, drawSelection, type EraserSelection } from './draw-overlay';
import { MAGIC_ERASER_TOLERANCE_PRESETS } from './eraser-settings';
import type { ImageEdit } from './image-edit';

interface PointerToolsProps {
  readonly edit: ImageEdit;
  /** The size of the image on the screen. */
  readonly size: AreaSize;
}

/** Room around the image for handles at its edges. */
const OVERLAP = 8;

/** Covers the image and handles the pointer, to crop or to erase. */
export function PointerTools({ edit, size }: PointerToolsProps) {
  const mode = useStore(edit.store, (state) => state.mode);
  if (mode === 'crop') return <CropTool edit={edit} size={size} />;
  if (mode === 'erase') return <EraserTool edit={edit} size={size} />;
  return null;
}

const ARROWS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};
/** In screen pixels. */
const KEY_STEP = 8;

function CropTool({ edit, size }: PointerToolsProps) {
  const { cropMode } = useLanguage().t.basicEdit;
  const image = useStore(edit.store, (state) => state.image);
  const box = useStore(edit.store, (state) => state.cropBox);
  const canvas = useRef<HTMLCanvasElement>(null);
  // Set from press to release. It keeps the box as it was at the press, because `dragCropBox`
  // expects the whole distance since then; applied to the current box, earlier moves would count
  // again.
  const drag = useRef<{ readonly handle: CropHandle; readonly from: Point; readonly box: BasicEditCropBox }>(null);
  const [cursor, setCursor] = useState(getCropCursor(null));
  // Stands below the hooks, which React needs to run in the same order on each render.
  if (!image || !box) return null;
  // Image pixels per screen pixel: 4 for an image 4000 pixels wide that is shown 1000 wide. The
  // width is enough, as both sides are scaled alike.
  const scale = image.width / size.width;

  const press = (event: PointerEvent) => {
    const from = locate(canvas.current, event, scale);
    const handle = hitTestCropHandle(box, from, scale);
    // A press that hits nothing stores null, so the moves after it only update the cursor.
    drag.current = handle && { handle, from, box };
  };
  const move = (event: PointerEvent) => {
    const point = locate(canvas.current, event, scale);
    if (!drag.current) return setCursor(getCropCursor(hitTestCropHandle(box, point, scale)));
    const { handle, from, box: start } = drag.current;
    edit.setCropBox(dragCropBox(start, handle, { x: point.x - from.x, y: point.y - from.y }, image));
  };
  const leave = (event: PointerEvent) => {
    // A fast pointer can leave without a move event at the edge.
    if (drag.current) move(event);
    // The drag ends here because this tool doesn't capture the pointer, and a mouse button
    // released outside the canvas would go unnoticed.
    drag.current = null;
  };
  /** The arrows move the box; with Shift, they change its size. */
  const pressKey = (event: KeyboardEvent) => {
    const arrow = ARROWS[event.key];
    if (!arrow) return;
    // Reached for arrows only, so Tab and other keys keep their usual effect.
    event.preventDefault();
    // The distance looks the same on the screen at any scale: with 4 image pixels per screen
    // pixel, the box moves by 32.
    const step = KEY_STEP * scale;
    // One of the two coordinates is 0, so right and down grow the box by a step, and left and up
    // shrink it.
    const growth = (arrow.x + arrow.y) * step;
    const delta = event.shiftKey ? { x: growth, y: growth } : { x: arrow.x * step, y: arrow.y * step };
    // Each key press starts from the current box. Resizing uses the bottom right handle, which
    // leaves the top left corner in place.
    edit.setCropBox(dragCropBox(box, event.shiftKey ? 'se' : 'move', delta, image));
  };
  return (
    <Overlay
      ref={canvas}
      size={size}
      role="application"
      aria-label={cropMode}
      tabIndex={0}
      onKeyDown={pressKey}
      draw={(context) => drawCropOverlay(context, { x: box.x / scale, y: box.y / scale, size: box.size / scale }, size)}
      style={{ cursor }}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={() => {
        drag.current = null;
      }}
      onPointerLeave={leave}
    />
  );
}

function EraserTool({ edit, size }: PointerToolsProps) {
  const image = useStore(edit.store, (state) => state.image);
  const { tool, tolerance, antiAlias, featherRadius } = useStore(edit.store, (state) => state.eraser);
  const isErasing = useStore(edit.store, (state) => state.isErasing);
  const [selection, setSelection] = useState<EraserSelection | null>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const followPointer = usePointerDrag();
  if (!image) return null;
  const scale = image.width / size.width;

  const pick = (event: MouseEvent) => {
    const { x: startX, y: startY } = toPixel(locate(canvas.current, event, scale));
    // The canvas extends past the image, so a click can land at -3, for example. For the other
    // tools, the click that follows a drag must do nothing.
    if (tool !== 'wand' || startX < 0 || startY < 0 || startX >= image.width || startY >= image.height) return;
    // The wand's anti-aliasing is passed on as a small feather radius. The value of the feather
    // slider doesn't apply here.
    const options = { tolerance: MAGIC_ERASER_TOLERANCE_PRESETS[tolerance], featherRadius: antiAlias ? 2 : 0 };
    void edit.erase({ type: 'floodFill', startX, startY, ...options });
  };
  const press = (event: PointerEvent) => {
    // The wand acts on click instead, and other mouse buttons start no selection.
    if (tool === 'wand' || event.button !== 0) return;
    const start = toPixel(locate(canvas.current, event, scale));
    // Holds the newest selection for the callbacks below. They are created at the press and would
    // otherwise see the `selection` of that render.
    let drawn: EraserSelection = tool === 'lasso' ? { tool, points: [start] } : { tool, start, end: start };
    const draw = (next: EraserSelection) => {
      drawn = next;
      setSelection(next);
    };
    draw(drawn);
    followPointer(
      event,
      (moveEvent) => {
        const point = toPixel(locate(canvas.current, moveEvent, scale));
        // A lasso gains a point with each move, while a rectangle keeps its start and replaces its
        // end.
        draw(drawn.tool === 'lasso' ? { ...drawn, points: [...drawn.points, point] } : { ...drawn, end: point });
      },
      () => {
        setSelection(null);
        eraseSelection(edit, drawn, featherRadius);
      },
    );
  };
  return (
    <Overlay
      ref={canvas}
      size={size}
      draw={(context) => selection && drawSelection(context, selection, scale)}
      style={{ cursor: isErasing ? 'wait' : 'crosshair' }}
      onClick={pick}
      onPointerDown={press}
    />
  );
}

/** Ignores selections that are too small to be intended. */
function eraseSelection(edit: ImageEdit, selection: EraserSelection, featherRadius: number): void {
  if (selection.tool === 'lasso') {
    const { points } = selection;
    // Fewer than three points enclose no area.
    if (points.length >= 3) void edit.erase({ type: 'lasso', points, featherRadius });
    return;
  }
  const { start, end } = selection;
  // A click without movement gives 0 for both sides and ends here.
  if (Math.abs(end.x - start.x) < 2 || Math.abs(end.y - start.y) < 2) return;
  // The corners are passed as drawn, so dragging up or to the left gives an end that is smaller
  // than the start.
  void edit.erase({ type: 'rectangle', x1: start.x, y1: start.y, x2: end.x, y2: end.y, featherRadius });
}

/** Returns an event's position in image pixels. `scale` is the number of image pixels per screen pixel. */
function locate(
  canvas: Element | null,
  { clientX, clientY }: MouseEvent | globalThis.MouseEvent,
  scale: number,
): Point {
  const { left, top } = canvas?.getBoundingClientRect() ?? { left: 0, top: 0 };
  // With the canvas at left 100 and a scale of 2, a `clientX` of 158 gives (158 - 100 - 8) * 2 =
  // 100.
  return { x: (clientX - left - OVERLAP) * scale, y: (clientY - top - OVERLAP) * scale };
}

/**
 * Rounds down, so that -0.5 becomes -1 and stays outside the image. Cutting off the decimals would
 * turn it into 0.
 */
const toPixel = ({ x, y }: Point): Point => ({ x: Math.floor(x), y: Math.floor(y) });

interface OverlayProps extends ComponentProps<'canvas'> {
  readonly size: AreaSize;
  /** Draws in screen pixels, from the image's top left corner. */
  readonly draw: (context: CanvasRenderingContext2D) => void;
}

function Overlay({
  ref,
  size,
  draw,
  style,
  ...events
}: OverlayProps & { readonly ref: RefObject<HTMLCanvasElement | null> }) {
  const [width, height] = [size.width + 2 * OVERLAP, size.height + 2 * OVERLAP];
  // Has no dependency list because the tools pass a new `draw` on each render, which holds the
  // current box or selection.
  useLayoutEffect(() => {
    const context = ref.current?.getContext('2d');
    if (!context) return;
    return keepPainted(context.canvas, () => {
      const density = devicePixelRatio;
      // Setting the size also clears the canvas.
      context.canvas.width = Math.round(width * density);
      context.canvas.height = Math.round(height * density);
      // Setting the size has also reset the transformation, so scaling doesn't add up from one
      // paint to the next.
      context.scale(density, density);
      context.translate(OVERLAP, OVERLAP);
      draw(context);
    });
  });
  return (
    <canvas
      ref={ref}
      className="absolute max-w-none touch-none"
      style={{ ...style, width, height, left: -OVERLAP, top: -OVERLAP }}
      {...events}
    />
  );
}
