import { useEffect } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { EditorFollower } from './follow-editor';
import { runPageTool } from './tools/run-page-tool';

export interface DesktopMcpBridgeProps {
  /** Off where no editor is shown. */
  readonly syncEditorState?: boolean;
}

/** Answers what agents ask of this page, and tells the host what the editor holds. */
export function DesktopMcpBridge({ syncEditorState = true }: DesktopMcpBridgeProps): null {
  useEffect(() => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    const controller = new AbortController();
    const follower = syncEditorState ? new EditorFollower(bridge) : null;
    const stopAnswering = bridge.mcp.onToolCall((call) => runPageTool(call, controller.signal));
    const begin = async () => {
      await follower?.start();
      // Only now: a tool is to find the work that was there.
      if (!controller.signal.aborted) await bridge.mcp.markReady();
    };
    begin().catch((error) => console.error('[Desktop] Failed to mark MCP renderer ready:', error));
    return () => {
      controller.abort();
      follower?.stop();
      stopAnswering();
    };
  }, [syncEditorState]);
  return null;
}
