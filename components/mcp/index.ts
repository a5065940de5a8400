export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
export { applyEditorSnapshot, captureEditorSnapshot } from './editor-snapshot';
export { WebMcpBridge, type WebMcpBridgeProps } from './WebMcpBridge';
