export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
export { EditorWebMcp } from './EditorWebMcp';
export { applyEditorSnapshot, captureEditorSnapshot } from './editor-snapshot';
export { WebMcpBridge, type WebMcpBridgeProps } from './WebMcpBridge';
