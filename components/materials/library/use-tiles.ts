/** Which images of a long list are drawn, and where. */
import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { useClientSize } from '@/components/ui';

const GAP = 12;
const LIST_ROW = 44;
/** Horizontal padding inside the scroll container. */
const MARGINS = 24 + 8;
const SMALL_SCREEN = 640;
/** Rows beyond the visible ones that are drawn as well. */
const OVERSCAN_ROWS = { grid: 1, list: 6 } as const;
/** Pixels per millisecond. Above this speed, single images can't be recognised. */
const FAST_SCROLL = 4;
const FAST_SCROLL_PAUSE_MS = 100;
/** Jumps of more than a viewport within this time count as fast scrolling, even when frames are slow. */
const LEAP_PAUSE_MS = 500;

export type ViewMode = 'grid' | 'list';

export interface TileLayout {
  readonly columns: number;
  /** Distance from one row to the next. */
  readonly pitch: number;
  readonly width: number;
  readonly height: number;
}

function layOut(mode: ViewMode, boxWidth: number): TileLayout {
  const availableWidth = Math.max(0, boxWidth - MARGINS);
  if (mode === 'list') return { columns: 1, pitch: LIST_ROW, width: availableWidth, height: LIST_ROW };
  const minWidth = window.innerWidth < SMALL_SCREEN ? 120 : 150;
  const columns = Math.max(1, Math.floor((availableWidth + GAP) / (minWidth + GAP)));
  const side = (availableWidth - GAP * (columns - 1)) / columns;
  return { columns, pitch: side + GAP, width: side, height: side };
}

export interface Tiles {
  readonly layout: TileLayout;
  /** The range of images to draw; `end` is exclusive. */
  readonly start: number;
  readonly end: number;
  readonly firstVisible: number;
  readonly lastVisible: number;
  /** Set while the list scrolls too fast for images to be worth loading. */
  readonly isScrollingFast: boolean;
  readonly fullHeight: number;
  readonly onScroll: () => void;
}

export function useTiles(box: RefObject<HTMLElement | null>, mode: ViewMode, count: number): Tiles {
  const { width, height } = useClientSize(box);
  const layout = layOut(mode, width);
  const { columns, pitch } = layout;
  const [topRow, setTopRow] = useState(0);
  const [isScrollingFast, setIsScrollingFast] = useState(false);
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
      // With slow frames, a scroll event may be pending. It is dispatched before this callback, and replaces the timer.
      requestAnimationFrame(() => last.current.timer === timer && setIsScrollingFast(false));
    }, FAST_SCROLL_PAUSE_MS);
    last.current = { top, time, timer };
    setIsScrollingFast(isLeap || distance / elapsed > FAST_SCROLL);
  }, [box, pitch]);
  // After a layout change, the same scroll position is in a different row.
  useLayoutEffect(() => setTopRow(Math.floor((box.current?.scrollTop ?? 0) / pitch)), [box, pitch]);

  const visibleRows = Math.ceil(height / pitch) + 1;
  const overscan = OVERSCAN_ROWS[mode];
  const clamp = (index: number) => Math.min(Math.max(0, index), count);
  return {
    layout,
    start: clamp((topRow - overscan) * columns),
    end: width > 0 ? clamp((topRow + visibleRows + overscan) * columns) : 0,
    firstVisible: clamp(topRow * columns),
    lastVisible: clamp((topRow + visibleRows) * columns) - 1,
    isScrollingFast,
    fullHeight: Math.ceil(count / columns) * pitch,
    onScroll,
  };
}

export function getTilePosition(index: number, { columns, pitch, width }: TileLayout) {
  return { x: (index % columns) * (width + GAP), y: Math.floor(index / columns) * pitch };
}
