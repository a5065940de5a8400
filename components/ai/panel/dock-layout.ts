/** How the generator's dock is divided. All numbers are pixels. */
import { MATERIAL_GRID_GAP, type MaterialGridLayout } from '../result-grid';

export const COLLAPSED_DOCK_HEIGHT = 54;
export const MIN_DOCK_HEIGHT = 350;
const MAX_DOCK_HEIGHT = 480;
/** In windows shorter than this, the dock starts small to leave room for the icon above it. */
export const SHORT_WINDOW_HEIGHT = 800;

/** A narrower dock has one column, with the results as a tab. */
const TWO_COLUMNS_WIDTH = 600;
/** At this width, tabs and buttons have icons instead of text. */
export const NARROW_COLUMN_WIDTH = 320;
const MAX_COLUMN_WIDTH = 420;

export const clampDockHeight = (height: number) => clamp(height, MIN_DOCK_HEIGHT, MAX_DOCK_HEIGHT);

/**
 * Windows can be this short when text is enlarged. The dock then shrinks to leave room for the icon, but always keeps
 * enough room for the prompt.
 */
const CRAMPED_WINDOW_HEIGHT = 720;
const ICON_ROOM = 320;
const PROMPT_ROOM = 200;
export const fitDockHeight = (height: number, windowHeight: number) =>
  windowHeight < CRAMPED_WINDOW_HEIGHT ? Math.min(height, Math.max(windowHeight - ICON_ROOM, PROMPT_ROOM)) : height;

export const clampColumnWidth = (width: number) => clamp(width, NARROW_COLUMN_WIDTH, MAX_COLUMN_WIDTH);
/** A width of 0 hasn't been measured yet. */
export const hasTwoColumns = (dockWidth: number) => dockWidth === 0 || dockWidth >= TWO_COLUMNS_WIDTH;

/** Keeps enough of a narrow dock free for the results. */
export function fitColumnWidth(columnWidth: number, dockWidth: number): number {
  if (!hasTwoColumns(dockWidth) || dockWidth === 0) return columnWidth;
  if (dockWidth < 700) return Math.min(columnWidth, 360);
  return dockWidth < 900 && columnWidth > 400 ? 380 : columnWidth;
}

/** Returns three or four columns of tiles, as close to 100 px wide as possible. */
export function computeStyleGridLayout(width: number): MaterialGridLayout {
  const getWidth = (columns: number) => Math.floor((width - (columns - 1) * MATERIAL_GRID_GAP) / columns);
  const fitting = [3, 4].filter((columns) => getWidth(columns) >= 72 && getWidth(columns) <= 100);
  const [best] = fitting.toSorted((a, b) => getWidth(b) - getWidth(a));
  const columns = best ?? clamp(Math.floor((width + MATERIAL_GRID_GAP) / 112), 3, 4);
  return { columns, columnWidth: getWidth(columns) };
}

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);
