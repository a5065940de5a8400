import { create } from 'zustand';
import { isLeftForNextPage } from '@/client/page/next-page';
import type { AgentWorkspace } from '@/lib/agent/records';
import { useUnsavedWork } from '@/stores/unsaved-work';

export interface EditorPlace {
  readonly workspace?: AgentWorkspace;
  /** The set to show. */
  readonly iconset?: string;
  /** One of the account's dialogs, which the editor has. */
  readonly dialog?: string;
}

const useWaitingWork = create(() => ({ isWaiting: isLeftForNextPage('unsaved-work') }));

/** The editor's work waits for its return. Whoever ends the application meanwhile is asked; only the editor can save. */
export function useWaitingEditorWork(): void {
  useUnsavedWork(
    useWaitingWork(({ isWaiting }) => isWaiting),
    async () => {
      void openEditor({});
      return false;
    },
  );
}

/** The editor is another document. */
export async function openEditor({ workspace, iconset, dialog }: EditorPlace): Promise<void> {
  if (useWaitingWork.getState().isWaiting) {
    // On this way nothing is lost, so nothing is asked.
    useWaitingWork.setState({ isWaiting: false });
    await new Promise((resolve) => setTimeout(resolve));
  }
  const params = new URLSearchParams();
  if (workspace === 'iconset') params.set('workspace', workspace);
  if (iconset) params.set('iconset', iconset);
  if (dialog) params.set('dialog', dialog);
  location.assign(params.size > 0 ? `/?${params}` : '/');
}
