/** Moves the mark that the editor's work is unsaved from one page of the window to the next. */
import { hasUnsavedWork, useEditorStore } from '@/stores/editor';
import { saveForNextPage, takeFromPreviousPage } from '../page/next-page';

/** Call this before leaving the page, so that the user isn't asked about work that the host stores. */
export async function leaveUnsavedMark(): Promise<void> {
  const editor = useEditorStore.getState();
  if (!hasUnsavedWork(editor)) return;
  // Saved first because the host is told about unsaved work whenever the editor's flag changes.
  saveForNextPage('unsaved-work', true);
  editor.setHasUnsavedChanges(false);
  await new Promise((resolve) => setTimeout(resolve)); // until the editor has removed its `beforeunload` listener
}

/** Call this on the next page, or on the same one if the user stays. */
export function restoreUnsavedMark(): void {
  if (takeFromPreviousPage('unsaved-work') === true) useEditorStore.getState().setHasUnsavedChanges(true);
}
