import { create } from 'zustand';
import { isSavedForNextPage } from '@/client/page/next-page';
import type { AgentWorkspace } from '@/lib/agent/records';
import { useUnsavedWork } from '@/stores/unsaved-work';

export interface EditorPlace {
  readonly workspace?: AgentWorkspace;
  /** The id of the icon set to show. */
  readonly iconset?: string;
  /** The account dialog to open. Only the editor has these dialogs. */
  readonly dialog?: string;
}

const useUnsavedEditorWork = create(() => ({ isPending: isSavedForNextPage('unsaved-work') }));

/** Asks the user before the editor's unsaved work is lost. "Save" opens the editor, which alone can save the work. */
export function useEditorWorkGuard(): void {
  useUnsavedWork(
    useUnsavedEditorWork(({ isPending }) => isPending),
    async () => {
      void openEditor({});
      return false;
    },
  );
}

/** Opens the editor, which is a separate page. */
export async function openEditor({ workspace, iconset, dialog }: EditorPlace): Promise<void> {
  if (useUnsavedEditorWork.getState().isPending) {
    // The editor restores its unsaved work, so the user needn't be asked.
    useUnsavedEditorWork.setState({ isPending: false });
    await new Promise((resolve) => setTimeout(resolve)); // until the guard has removed its `beforeunload` listener
  }
  const params = new URLSearchParams();
  if (workspace === 'iconset') params.set('workspace', workspace);
  if (iconset) params.set('iconset', iconset);
  if (dialog) params.set('dialog', dialog);
  location.assign(params.size > 0 ? `/?${params}` : '/');
}
