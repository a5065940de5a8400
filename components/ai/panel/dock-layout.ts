/** How the generator's dock is divided. All numbers are pixels. */
import { MATERIAL_GRID_GAP, type MaterialGridLayout } from '../result-grid';

export const FOLDED_DOCK_HEIGHT = 54;
export const SMALLEST_DOCK_HEIGHT = 350;
const LARGEST_DOCK_HEIGHT = 480;
/** In a lower window the icon above the dock needs the room. */
export const LOW_WINDOW_HEIGHT = 800;

/** Below that there is one column, and the results are a tab of it. */
const TWO_COLUMNS_WIDTH = 600;
/** The inputs say less in words at this width. */
export const NARROW_COLUMN_WIDTH = 320;
const WIDEST_COLUMN = 420;

export const clampDockHeight = (height: number) => clamp(height, SMALLEST_DOCK_HEIGHT, LARGEST_DOCK_HEIGHT);

/** Enlarged texts leave few pixels: the icon gets its part of them, and the prompt enough to write in. */
const CRAMPED_WINDOW_HEIGHT = 720;
const ICON_ROOM = 320;
const PROMPT_ROOM = 200;
export const fitDockHeight = (height: number, windowHeight: number) =>
  windowHeight < CRAMPED_WINDOW_HEIGHT ? Math.min(height, Math.max(windowHeight - ICON_ROOM, PROMPT_ROOM)) : height;

export const clampColumnWidth = (width: number) => clamp(width, NARROW_COLUMN_WIDTH, WIDEST_COLUMN);
/** Zero: not measured yet. */
export const hasTwoColumns = (dockWidth: number) => dockWidth === 0 || dockWidth >= TWO_COLUMNS_WIDTH;

/** Leaves the results their part of a narrow dock. */
export function fitColumnWidth(columnWidth: number, dockWidth: number): number {
  if (!hasTwoColumns(dockWidth) || dockWidth === 0) return columnWidth;
  if (dockWidth < 700) return Math.min(columnWidth, 360);
  return dockWidth < 900 && columnWidth > 400 ? 380 : columnWidth;
}

/** Three or four columns of tiles, as near to 100 px as they can be. */
export function computeStyleGridLayout(width: number): MaterialGridLayout {
  const getWidth = (columns: number) => Math.floor((width - (columns - 1) * MATERIAL_GRID_GAP) / columns);
  const fitting = [3, 4].filter((columns) => getWidth(columns) >= 72 && getWidth(columns) <= 100);
  const [best] = fitting.toSorted((one, other) => getWidth(other) - getWidth(one));
  const columns = best ?? clamp(Math.floor((width + MATERIAL_GRID_GAP) / 112), 3, 4);
  return { columns, columnWidth: getWidth(columns) };
}

const clamp = (value: number, lowest: number, highest: number) => Math.min(Math.max(value, lowest), highest);
