import { createContext, use } from 'react';
import { layers } from './layers';

interface FloatLevels {
  /** Of select lists. */
  readonly list: number;
  /** Of popovers and hover cards. */
  readonly panel: number;
}

/** What opens from a component lies above that in which the component stands. */
export const FloatLevel = createContext<FloatLevels>({ list: layers.menu, panel: layers.menu });

export const IN_DIALOG: FloatLevels = { list: layers.overDialog, panel: layers.menuOverDialog };

export const inPanel = (level: number): FloatLevels => ({ list: level, panel: level });

/** The level of what doesn't name its own. */
export function useFloatLevel(kind: keyof FloatLevels): number {
  return use(FloatLevel)[kind];
}
