import { useEffect, useRef, useState } from 'react';
import { saveForNextPage } from '@/client/page/next-page';
import { useStableCallback } from '@/components/ui';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { useLanguage } from '@/i18n';
import { agentPreviewStateToProcessingOptions } from '@/lib/agent/preview-style';
import type { AgentMaterialImage } from '@/lib/agent/records';
import { isConnectionLoss } from '@/lib/utils/describe-error';
import { isRecord } from '@/lib/utils/records';
import { useAgentStore } from '@/stores/agent';
import { getSessionUserId } from '@/stores/session';
import { toast } from '@/stores/toast';
import { openEditor } from '../header/open-editor';

interface EditorState {
  readonly workspace: unknown;
  readonly sourceImageId: string;
  readonly sourceImageUrl: string;
}

/** Opens an image of the agent in the editor, with the style of its preview. */
export function useEditorHandoff() {
  const { agent, errors } = useLanguage().t;
  const running = useRef<AbortController>(null);
  const [isRunning, setIsRunning] = useState(false);
  const conversationEpoch = useAgentStore((state) => state.conversationEpoch);
  useEffect(
    () => () => {
      running.current?.abort();
      running.current = null;
      setIsRunning(false);
    },
    [conversationEpoch],
  );

  const open = useStableCallback(async (image: AgentMaterialImage) => {
    const { currentConversationId } = useAgentStore.getState();
    if (!currentConversationId || running.current) return;
    const controller = new AbortController();
    running.current = controller;
    setIsRunning(true);
    try {
      const state = await requestEditorState(currentConversationId, image, controller.signal);
      if (!controller.signal.aborted) openInEditor(image, state);
    } catch (error) {
      if (controller.signal.aborted) return;
      console.error('Failed to export to editor:', error);
      const reason = isConnectionLoss(error) ? errors.network : error instanceof Error && error.message;
      toast({
        title: agent.errors.exportFailed,
        description: reason || 'Unable to open this material in the editor.',
        variant: 'destructive',
      });
    } finally {
      if (running.current === controller) {
        running.current = null;
        setIsRunning(false);
      }
    }
  });
  return { open, isRunning };
}

async function requestEditorState(
  conversationId: string,
  { aiImageId }: AgentMaterialImage,
  signal: AbortSignal,
): Promise<EditorState> {
  const response = await universalFetch('/api/agent/export', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ conversationId, materialId: aiImageId }),
    expectedNamespace: toUserNamespace(getSessionUserId()),
    signal,
  });
  if (!response.ok) throw new Error('Failed to export material');
  const body: unknown = await response.json();
  if (isRecord(body) && body.success && body.exportedMaterial && isRecord(body.editorState)) {
    const { workspace, sourceImageId, sourceImageUrl } = body.editorState;
    if (typeof sourceImageId === 'string' && typeof sourceImageUrl === 'string') {
      return { workspace, sourceImageId, sourceImageUrl };
    }
  }
  throw new Error('The exported material response was incomplete');
}

/** The editor shows the image once it has restored its own work. */
function openInEditor(image: AgentMaterialImage, state: EditorState): void {
  const { aiImageId, generationMeta } = image;
  if (state.workspace === 'iconset' || generationMeta?.iconSet) {
    void openEditor({ workspace: 'iconset', iconset: aiImageId });
    return;
  }
  const { previewState, materialGroups, selectedGroupIndex } = useAgentStore.getState();
  saveForNextPage('agent-image', {
    userId: getSessionUserId(),
    id: state.sourceImageId,
    url: state.sourceImageUrl,
    aiImageId: aiImageId || null,
    displayName: image.displayName ?? materialGroups[selectedGroupIndex]?.prompt,
    style: agentPreviewStateToProcessingOptions(previewState),
    selectedLayerId: previewState.selectedBackgroundLayerId,
  });
  void openEditor({});
}
