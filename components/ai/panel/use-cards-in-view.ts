import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';
import { useClientSize } from '@/components/ui';
import { MATERIAL_GRID_GAP, type MaterialGridLayout } from '../result-grid';

/** Rows beyond the visible ones that are rendered as well. */
const SPARE_ROWS = 4;

export interface CardsInView {
  /** The rendered cards. `end` is exclusive. */
  readonly start: number;
  readonly end: number;
  readonly firstVisible: number;
  readonly onScroll: () => void;
  /** For the grid. Makes it as tall as if all cards were rendered. */
  readonly style: CSSProperties;
}

/** The distance from one row of cards to the next, in pixels. */
export const getPitch = ({ columnWidth }: MaterialGridLayout): number => columnWidth + MATERIAL_GRID_GAP;

/** Limits which cards of a long list are rendered, because thousands would slow down every change. */
export function useCardsInView(
  area: RefObject<HTMLElement | null>,
  count: number,
  layout: MaterialGridLayout,
): CardsInView {
  const { height } = useClientSize(area);
  const { columns, columnWidth } = layout;
  const pitch = getPitch(layout);
  const [topRow, setTopRow] = useState(0);
  const onScroll = () => setTopRow(Math.floor((area.current?.scrollTop ?? 0) / pitch));
  // In a new layout, the same scroll position belongs to another row.
  useLayoutEffect(() => setTopRow(Math.floor((area.current?.scrollTop ?? 0) / pitch)), [area, pitch]);

  const rows = Math.ceil(count / columns);
  const firstRow = Math.max(0, Math.min(topRow, rows) - SPARE_ROWS);
  const lastRow = topRow + Math.ceil(height / pitch) + 1 + SPARE_ROWS;
  return {
    start: firstRow * columns,
    end: lastRow * columns,
    firstVisible: topRow * columns,
    onScroll,
    style: {
      gridTemplateColumns: `repeat(${columns}, ${columnWidth}px)`,
      gridAutoRows: columnWidth,
      gap: MATERIAL_GRID_GAP,
      height: rows > 0 ? rows * pitch - MATERIAL_GRID_GAP : undefined,
      paddingTop: firstRow * pitch,
    },
  };
}
