/** The panel whose code is loaded when it is first shown. */
import { onDemand } from '@/components/ui';
import { AIGeneratorPanelSkeleton } from './AIGeneratorPanelSkeleton';

export const AIGeneratorPanel = onDemand(
  async () => (await import('./AIGeneratorPanel')).AIGeneratorPanel,
  AIGeneratorPanelSkeleton,
);
