/** Dialogs whose code is loaded when they are first shown. */
import { dialogOnDemand } from '@/components/ui';

/** Also used for preloading, so that the question about unsaved work can always be shown. */
export const loadUnsavedWorkDialog = async () => (await import('./UnsavedWorkDialog')).UnsavedWorkDialog;

export const UnsavedWorkDialog = dialogOnDemand(loadUnsavedWorkDialog);
