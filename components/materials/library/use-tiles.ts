/** Which images of a long list are drawn, and where. */
import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { useClientSize } from '@/components/ui';

const GAP = 12;
const LIST_ROW = 44;
/** Left and right of the images, inside of what scrolls. */
const MARGINS = 24 + 8;
const SMALL_SCREEN = 640;
/** Rows beyond the visible ones that are drawn as well. */
const SPARE_ROWS = { grid: 1, list: 6 } as const;
/** Pixels in a millisecond. Nobody sees single pictures at this speed. */
const HURRY = 4;
const HURRY_PAUSE_MS = 100;
/** Leaps of a whole view, one soon after the other, are a flight even where frames take long. */
const LEAP_PAUSE_MS = 500;

export type ViewMode = 'grid' | 'list';

export interface TileLayout {
  readonly columns: number;
  /** From one row to the next. */
  readonly pitch: number;
  readonly width: number;
  readonly height: number;
}

function layOut(mode: ViewMode, boxWidth: number): TileLayout {
  const room = Math.max(0, boxWidth - MARGINS);
  if (mode === 'list') return { columns: 1, pitch: LIST_ROW, width: room, height: LIST_ROW };
  const least = window.innerWidth < SMALL_SCREEN ? 120 : 150;
  const columns = Math.max(1, Math.floor((room + GAP) / (least + GAP)));
  const side = (room - GAP * (columns - 1)) / columns;
  return { columns, pitch: side + GAP, width: side, height: side };
}

export interface Tiles {
  readonly layout: TileLayout;
  /** The first image that is drawn, and the one after the last. */
  readonly start: number;
  readonly end: number;
  readonly firstVisible: number;
  readonly lastVisible: number;
  /** The view flies past the images. */
  readonly isHurrying: boolean;
  readonly fullHeight: number;
  readonly onScroll: () => void;
}

export function useTiles(box: RefObject<HTMLElement | null>, mode: ViewMode, count: number): Tiles {
  const { width, height } = useClientSize(box);
  const layout = layOut(mode, width);
  const { columns, pitch } = layout;
  const [topRow, setTopRow] = useState(0);
  const [isHurrying, setIsHurrying] = useState(false);
  const last = useRef({ top: 0, time: 0, timer: 0 });

  const onScroll = useCallback(() => {
    const top = box.current?.scrollTop ?? 0;
    const time = performance.now();
    setTopRow(Math.floor(top / pitch));
    const distance = Math.abs(top - last.current.top);
    const elapsed = Math.max(1, time - last.current.time);
    const isLeap = distance > (box.current?.clientHeight ?? 0) && elapsed < LEAP_PAUSE_MS;
    clearTimeout(last.current.timer);
    const timer = window.setTimeout(() => {
      // Where frames take longer than the pause, the view may have moved on: its event comes first with the next frame.
      requestAnimationFrame(() => last.current.timer === timer && setIsHurrying(false));
    }, HURRY_PAUSE_MS);
    last.current = { top, time, timer };
    setIsHurrying(isLeap || distance / elapsed > HURRY);
  }, [box, pitch]);
  // The same place in another layout is another row.
  useLayoutEffect(() => setTopRow(Math.floor((box.current?.scrollTop ?? 0) / pitch)), [box, pitch]);

  const visibleRows = Math.ceil(height / pitch) + 1;
  const spare = SPARE_ROWS[mode];
  const clamp = (index: number) => Math.min(Math.max(0, index), count);
  return {
    layout,
    start: clamp((topRow - spare) * columns),
    end: width > 0 ? clamp((topRow + visibleRows + spare) * columns) : 0,
    firstVisible: clamp(topRow * columns),
    lastVisible: clamp((topRow + visibleRows) * columns) - 1,
    isHurrying,
    fullHeight: Math.ceil(count / columns) * pitch,
    onScroll,
  };
}

export function getPlace(index: number, { columns, pitch, width }: TileLayout) {
  return { x: (index % columns) * (width + GAP), y: Math.floor(index / columns) * pitch };
}
