export { AIGeneratorPanel, type AIGeneratorPanelProps } from './AIGeneratorPanel';
export { AIGeneratorPanelSkeleton } from './AIGeneratorPanelSkeleton';
export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
