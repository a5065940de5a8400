/** Panels and dialogs whose code is loaded when they are first shown. */
import { onDemand } from '@/components/ui';

export const UnifiedMaterialPanel = onDemand(
  async () => (await import('./recent/UnifiedMaterialPanel')).UnifiedMaterialPanel,
);
export const HistoryDialog = onDemand(async () => (await import('./history/HistoryDialog')).HistoryDialog);
export const MaterialsLibrary = onDemand(async () => (await import('./library/MaterialsLibrary')).MaterialsLibrary);
