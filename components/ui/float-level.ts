import { createContext, use } from 'react';
import { layers } from './layers';

interface FloatLevels {
  /** Level of select lists. */
  readonly list: number;
  /** Level of popovers and hover cards. */
  readonly panel: number;
}

/** Stacking levels for lists and panels, so that they open above the dialog or panel around their trigger. */
export const FloatLevel = createContext<FloatLevels>({ list: layers.menu, panel: layers.menu });

export const IN_DIALOG: FloatLevels = { list: layers.overDialog, panel: layers.menuOverDialog };

export const inPanel = (level: number): FloatLevels => ({ list: level, panel: level });

/** Returns the default stacking level for a list or panel. */
export function useFloatLevel(kind: keyof FloatLevels): number {
  return use(FloatLevel)[kind];
}
