// Lays out the cells of one section, and determines which rows are close enough to be rendered.

export const GRID_GAP = 12;
const MIN_COLUMN_WIDTH = 112;
/** Rows that are rendered above and below the visible ones. */
const OVERSCAN_ROWS = 2;

/** The visible part of the scroll area, measured from the section's top. */
export interface VisibleBand {
  /** The section's width. */
  readonly width: number;
  /** Negative while the section starts below the top of the scroll area. */
  readonly top: number;
  readonly height: number;
}

export interface GridLayout {
  readonly columns: number;
  /** The distance from the top of one row to the next. */
  readonly pitch: number;
  readonly height: number;
  readonly firstRow: number;
  /** The first row after the rendered ones. */
  readonly endRow: number;
}

export function layoutIconGrid(count: number, { width, top, height }: VisibleBand): GridLayout {
  const columns = Math.max(1, Math.floor((width + GRID_GAP) / (MIN_COLUMN_WIDTH + GRID_GAP)));
  const pitch = (width - (columns - 1) * GRID_GAP) / columns + GRID_GAP;
  const rows = Math.ceil(count / columns);
  const toRow = (position: number) => position / Math.max(1, pitch);
  const firstRow = Math.max(0, Math.min(rows, Math.floor(toRow(top)) - OVERSCAN_ROWS));
  const endRow = Math.max(firstRow, Math.min(rows, Math.ceil(toRow(top + height)) + OVERSCAN_ROWS));
  return { columns, pitch, height: rows === 0 ? 0 : rows * pitch - GRID_GAP, firstRow, endRow };
}
