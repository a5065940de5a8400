import { getIconSetGridSize } from '../icon-set-spec';

/** The side of the largest image that all common graphics cards support, in pixels. */
const MAX_PAGE_SIDE = 4096;

export interface IconSetSpriteLayout {
  readonly columns: number;
  readonly rows: number;
  /** The number of icons that fit on a page. */
  readonly capacity: number;
  readonly pages: number;
  /** The size of a page in pixels, at the requested density. */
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
