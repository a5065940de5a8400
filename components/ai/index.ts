export { AIGeneratorPanel, type AIGeneratorPanelProps } from './AIGeneratorPanel';
export { AIGeneratorPanelSkeleton } from './AIGeneratorPanelSkeleton';
export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
export { ModelSeriesPicker, type ModelSeriesPickerProps } from './models/ModelSeriesPicker';
export { ModelSeriesSelect, type ModelSeriesSelectProps } from './models/ModelSeriesSelect';
export { DesignBriefRewriteButton, type DesignBriefRewriteButtonProps } from './panel/DesignBriefRewriteButton';
