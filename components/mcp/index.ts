export { DesktopMcpBridge, type DesktopMcpBridgeProps } from './DesktopMcpBridge';
export { EditorWebMcp, WebMcpBridge } from './EditorWebMcp';
export { applyEditorSnapshot, captureEditorSnapshot } from './editor-snapshot';
export { storeEditorWork } from './follow-editor';
