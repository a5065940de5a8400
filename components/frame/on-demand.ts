/** Dialogs whose code is loaded when they are first shown. */
import { onDemand } from '@/components/ui';

export const UnsavedWorkDialog = onDemand(async () => (await import('./UnsavedWorkDialog')).UnsavedWorkDialog);
