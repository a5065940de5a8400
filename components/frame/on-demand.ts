/** Dialogs whose code is loaded when they are first shown. */
import { dialogOnDemand } from '@/components/ui';

/** Also for those who want it at hand before: nobody should have to leave without the question. */
export const loadUnsavedWorkDialog = async () => (await import('./UnsavedWorkDialog')).UnsavedWorkDialog;

export const UnsavedWorkDialog = dialogOnDemand(loadUnsavedWorkDialog);
