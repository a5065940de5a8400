export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
export { EditorWebMcp, WebMcpBridge } from './EditorWebMcp';
