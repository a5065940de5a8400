import { createContext, use } from 'react';
import { layers } from './layers';

/** Whether a component stands in a dialog, so that its lists and popovers open above it. */
export const InDialog = createContext(false);

/** The level of a popover or hover card that doesn't name its own. */
export function useFloatLevel() {
  return use(InDialog) ? layers.menuOverDialog : layers.menu;
}
