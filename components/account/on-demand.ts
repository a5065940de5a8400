/** Dialogs whose code is loaded when they are first opened. */
import { onDemand } from '@/components/ui';

export const SignOutConfirmDialog = onDemand(async () => (await import('./SignOutConfirmDialog')).SignOutConfirmDialog);
