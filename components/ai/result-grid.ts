/** How the generator's results are laid out: square cells in columns of one width, packed to the start. */
export interface MaterialGridLayout {
  readonly columns: number;
  /** Pixels. */
  readonly columnWidth: number;
}

/** Until the width is known. */
export const MATERIAL_GRID_DEFAULTS: MaterialGridLayout = { columns: 4, columnWidth: 100 };
export const MATERIAL_GRID_GAP = 12;
const MIN_CELL_SIZE = 88;
/** In narrow areas another column is worth more than larger images. */
const NARROW_AREA = { width: 400, minCellSize: 80 };

/** Returns as many columns as fit, as wide as possible. */
export function getMaterialGridLayout(width: number): MaterialGridLayout {
  const minCellSize = width < NARROW_AREA.width ? NARROW_AREA.minCellSize : MIN_CELL_SIZE;
  const columns = Math.max(1, Math.floor((width + MATERIAL_GRID_GAP) / (minCellSize + MATERIAL_GRID_GAP)));
  const columnWidth = Math.floor((width - (columns - 1) * MATERIAL_GRID_GAP) / columns);
  return { columns, columnWidth: Math.max(1, columnWidth) };
}
