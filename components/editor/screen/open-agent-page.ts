import { leaveForNextPage } from '@/client/page/next-page';
import { captureEditorSnapshot } from '@/components/mcp';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { UiDictionary } from '@/i18n';
import { useEditorStore } from '@/stores/editor';
import { getSessionUserId, isSessionLoading } from '@/stores/session';
import { toast } from '@/stores/toast';
import type { WorkspaceMode } from './EditorModeSwitcher';

/** The agent's page is another document. The editor's work waits in the host until the user comes back. */
export async function openAgentPage(mode: WorkspaceMode, { agent }: UiDictionary): Promise<void> {
  if (getSessionUserId() === null && !isSessionLoading()) {
    toast({ title: agent.errors.signInRequired, description: agent.errors.signInDescription });
    return;
  }
  const { hasUnsavedChanges, setHasUnsavedChanges } = useEditorStore.getState();
  try {
    await getDesktopBridge()?.editor.setCurrentSnapshot(captureEditorSnapshot());
  } catch (error) {
    console.error('[IconGenerator] Failed to store the work before leaving the editor:', error);
    toast({ title: 'Unable to open the Agent', description: 'Your work could not be stored.', variant: 'destructive' });
    return;
  }
  if (hasUnsavedChanges) {
    leaveForNextPage('unsaved-work', true);
    // Nothing is lost, so nothing is asked.
    setHasUnsavedChanges(false);
    await new Promise((resolve) => setTimeout(resolve));
  }
  location.assign(mode === 'iconset' ? '/agent?workspace=iconset' : '/agent');
}
