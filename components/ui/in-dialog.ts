import { createContext } from 'react';

/** Whether a component stands in a dialog, so that its lists and popovers open above it. */
export const InDialog = createContext(false);
