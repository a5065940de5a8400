/** Where the cells of one section lie, and which of their rows are near enough to be drawn. */
export const GRID_GAP = 12;
const MIN_COLUMN_WIDTH = 112;
/** On each side of the visible ones. */
const SPARE_ROWS = 2;

/** What the scroll area shows, measured from the section's top. */
export interface VisibleBand {
  /** The section's width. */
  readonly width: number;
  /** Negative while the section starts below. */
  readonly top: number;
  readonly height: number;
}

export interface GridLayout {
  readonly columns: number;
  /** From the top of a row to the next. */
  readonly pitch: number;
  readonly height: number;
  readonly firstRow: number;
  /** The first row that isn't drawn any more. */
  readonly endRow: number;
}

export function layoutIconGrid(count: number, { width, top, height }: VisibleBand): GridLayout {
  const columns = Math.max(1, Math.floor((width + GRID_GAP) / (MIN_COLUMN_WIDTH + GRID_GAP)));
  const pitch = (width - (columns - 1) * GRID_GAP) / columns + GRID_GAP;
  const rows = Math.ceil(count / columns);
  const toRow = (position: number) => position / Math.max(1, pitch);
  const firstRow = Math.max(0, Math.min(rows, Math.floor(toRow(top)) - SPARE_ROWS));
  const endRow = Math.max(firstRow, Math.min(rows, Math.ceil(toRow(top + height)) + SPARE_ROWS));
  return { columns, pitch, height: rows === 0 ? 0 : rows * pitch - GRID_GAP, firstRow, endRow };
}
