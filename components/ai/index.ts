export { AIGeneratorPanel, type AIGeneratorPanelProps } from './AIGeneratorPanel';
export { AIGeneratorPanelSkeleton } from './AIGeneratorPanelSkeleton';
export { AIWebSocketProvider } from './AIWebSocketProvider';
export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
