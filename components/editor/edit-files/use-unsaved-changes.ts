import { useEffect } from 'react';
import { holdsUnsavedWork, useEditorStore } from '@/stores/editor';
import { useUnsavedWork } from '@/stores/unsaved-work';
import { useEditFiles } from './use-edit-files';

/** Marks the editor's work as unsaved when it changes, and has the page ask before it goes away with it. */
export function useUnsavedChanges(): void {
  useEffect(
    // At once, not after drawing: whoever opens a file takes the mark away in the same breath.
    () =>
      useEditorStore.subscribe((editor, before) => {
        const hasChanged =
          editor.processingOptions !== before.processingOptions || editor.selectedPresets !== before.selectedPresets;
        const isWork = editor.uploadedImages.length > 0 && editor.selectedPresets.length > 0;
        if (hasChanged && isWork && !editor.hasUnsavedChanges) editor.setHasUnsavedChanges(true);
      }),
    [],
  );
  const { saveEditFile } = useEditFiles();
  useUnsavedWork(useEditorStore(holdsUnsavedWork), async () => {
    await saveEditFile();
    return !holdsUnsavedWork(useEditorStore.getState());
  });
}
