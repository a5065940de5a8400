// Lays out the library's cards. Only those near the visible ones are rendered, so that lists of thousands stay fast.

export interface LibraryView {
  readonly width: number;
  readonly height: number;
  readonly scrollTop: number;
}

const PADDING = 12;
const GAP = 8;
/** The minimum width of a card, including its gap. */
const COLUMN_WIDTH = 88;
const OVERSCAN_ROWS = 2;

export function layOutLibrary({ width, height, scrollTop }: LibraryView, count: number) {
  const columns = Math.max(1, Math.floor((width - 2 * GAP) / COLUMN_WIDTH));
  const pitch = Math.max(0, (width - 2 * PADDING - (columns - 1) * GAP) / columns) + GAP;
  const rows = Math.ceil(count / columns);
  const first = Math.floor(Math.max(0, scrollTop - PADDING) / pitch) - OVERSCAN_ROWS;
  return {
    columns,
    pitch,
    rows,
    firstRow: Math.max(0, Math.min(rows - 1, first)),
    /** The first row after the rendered ones. */
    endRow: Math.min(rows, Math.ceil((scrollTop + height) / pitch) + OVERSCAN_ROWS),
  };
}

/** Returns the places of the icons that represent a set: at most nine, including the first and the last. */
export function pickSampleCells(cellCount: number): number[] {
  const count = Math.min(9, cellCount);
  return Array.from({ length: count }, (_, tile) =>
    count === 1 ? 0 : Math.round((tile * (cellCount - 1)) / (count - 1)),
  );
}
