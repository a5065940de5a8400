/** Panels and dialogs whose code is loaded when they are first shown. */
import { dialogOnDemand, onDemand } from '@/components/ui';

export const UnifiedMaterialPanel = onDemand(
  async () => (await import('./recent/UnifiedMaterialPanel')).UnifiedMaterialPanel,
);
export const HistoryDialog = dialogOnDemand(async () => (await import('./history/HistoryDialog')).HistoryDialog);
export const MaterialsLibrary = dialogOnDemand(
  async () => (await import('./library/MaterialsLibrary')).MaterialsLibrary,
);
