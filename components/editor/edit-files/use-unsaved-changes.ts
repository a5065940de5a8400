import { useEffect } from 'react';
import { hasUnsavedWork, useEditorStore } from '@/stores/editor';
import { useUnsavedWork } from '@/stores/unsaved-work';
import { useEditFiles } from './use-edit-files';

/** Marks the editor's work as unsaved when it changes, and makes the page ask before that work is lost. */
export function useUnsavedChanges(): void {
  useEffect(
    // The mark must be set before the next render, because opening a file removes it right after its changes.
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
  useUnsavedWork(useEditorStore(hasUnsavedWork), async () => {
    await saveEditFile();
    return !hasUnsavedWork(useEditorStore.getState());
  });
}
