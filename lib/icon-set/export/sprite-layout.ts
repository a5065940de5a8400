import { getIconSetGridSize } from '../icon-set-spec';

/** What graphics cards take as one picture. */
const MAX_PAGE_SIDE = 4096;

export interface IconSetSpriteLayout {
  readonly columns: number;
  readonly rows: number;
  /** Icons on a page. */
  readonly capacity: number;
  readonly pages: number;
  /** Pixels of a page at the density asked for. */
  readonly width: number;
  readonly height: number;
}

/** All densities have the same grid, so the largest one decides how many icons a page holds. */
export function layoutSpriteGrid(count: number, size: number, scale = 1, largestScale = scale): IconSetSpriteLayout {
  const iconsPerSide = Math.max(1, Math.floor(MAX_PAGE_SIDE / (size * largestScale)));
  const capacity = iconsPerSide ** 2;
  const iconsPerPage = Math.min(count, capacity);
  const columns = Math.min(iconsPerSide, getIconSetGridSize(iconsPerPage));
  const rows = Math.ceil(iconsPerPage / columns);
  const pages = Math.ceil(count / capacity);
  return { columns, rows, capacity, pages, width: columns * size * scale, height: rows * size * scale };
}
