export { AIWebSocketProvider } from './AIWebSocketProvider';
export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
