/** What the editor takes over when the user arrives from the agent's page. */
import { useEffect } from 'react';
import { restoreUnsavedMark } from '@/client/editor/unsaved-mark';
import { takeFromPreviousPage } from '@/client/page/next-page';
import { removeUrlSearchParam } from '@/components/account';
import { DEFAULT_AGENT_PREVIEW_STATE } from '@/lib/agent/preview-state';
import { agentPreviewStateToProcessingOptions } from '@/lib/agent/preview-style';
import { normalizeProcessingOptions } from '@/lib/generator/processing-options';
import { isSameData } from '@/lib/utils/data-key';
import { isRecord, textOrUndefined } from '@/lib/utils/records';
import { hasUnsavedWork, useEditorStore } from '@/stores/editor';
import { getSessionUserId } from '@/stores/session';
import { useUiStore } from '@/stores/ui';

/** Call this once the editor has restored its work, so that the agent's image is a step that can be undone. */
export function restoreFromPreviousPage(): void {
  restoreUnsavedMark();
  const savedImage = takeFromPreviousPage('agent-image');
  // Deferred, so that the editor's history records the restored work first.
  if (isRecord(savedImage) && savedImage.userId === getSessionUserId()) setTimeout(() => showAgentImage(savedImage));
}

function showAgentImage({
  id,
  url,
  aiImageId,
  displayName,
  style,
  selectedLayerId,
}: Readonly<Record<string, unknown>>): void {
  if (typeof id !== 'string' || typeof url !== 'string') return;
  const editor = useEditorStore.getState();
  const isStyled = !isSameData(style, agentPreviewStateToProcessingOptions(DEFAULT_AGENT_PREVIEW_STATE));
  editor.setUploadedImages([
    { id, file: null, preview: url, sourceUrl: url, displayName: textOrUndefined(displayName) },
  ]);
  editor.setCurrentImageIndex(0);
  editor.setCurrentSourceImageUrl(url);
  editor.setCurrentSourceImageId(id);
  editor.setCurrentAiImageId(typeof aiImageId === 'string' ? aiImageId : null);
  editor.setProcessingOptions(normalizeProcessingOptions(isRecord(style) ? style : null));
  // Without a style, there is nothing to lose: the image itself is in the library.
  if (!isStyled) editor.setHasUnsavedChanges(hasUnsavedWork(editor));
  if (typeof selectedLayerId === 'string') editor.setSelectedBackgroundLayerId(selectedLayerId);
}

const DIALOGS = ['userSettings', 'credits', 'topup', 'invitation'] as const;

/** Opens the dialog named in the URL because the agent's page has the account menu but not its dialogs. */
export function useDialogFromUrl(isSignedIn: boolean): void {
  useEffect(() => {
    const wanted = new URLSearchParams(location.search).get('dialog');
    const name = DIALOGS.find((dialog) => dialog === wanted);
    if (!name || !isSignedIn) return;
    removeUrlSearchParam('dialog');
    useUiStore.getState().openDialog(name);
  }, [isSignedIn]);
}
