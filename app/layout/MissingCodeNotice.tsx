import { useEffect } from 'react';
import { storeEditorWork } from '@/client/editor/follow-editor';
import { saveForNextPage, takeFromPreviousPage } from '@/client/page/next-page';
import { onMissingCode, ToastAction } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { type LanguageCode, type UiDictionary, useLanguage, WORK_NOT_STORED } from '@/i18n';
import { useEditorStore } from '@/stores/editor';
import { toast } from '@/stores/toast';
import { getUnsavedWorks } from '@/stores/unsaved-work';

/** Shows a toast when code fails to load, usually because a newer version has replaced the one that this page needs. */
export function MissingCodeNotice() {
  const { t, language } = useLanguage();
  useEffect(() => onMissingCode(() => showNotice(t, language)), [t, language]);
  return null;
}

function showNotice({ siteNotices, errors }: UiDictionary, language: LanguageCode): void {
  // Offline, a reload in the browser would lose this page without loading a new one.
  if (!isDesktopRuntime() && !navigator.onLine) {
    toast({ title: errors.generic, description: errors.network, variant: 'destructive' });
    return;
  }
  const { title, description, action, actionAlt } = siteNotices.appUpdate;
  const warn = () => {
    toast({ title: errors.generic, description: WORK_NOT_STORED[language], variant: 'destructive' });
  };
  toast({
    title,
    description,
    duration: 0,
    action: (
      <ToastAction variant="primary" altText={actionAlt} onClick={() => reload(warn)}>
        {action}
      </ToastAction>
    ),
  });
}

/** On the desktop, the host stores the editor's work, and work in dialogs is saved first. Browsers ask the user. */
async function reload(onNotStored: () => void): Promise<void> {
  if (isDesktopRuntime()) {
    let isUnsaved = await leaveUnsavedWork();
    for (const work of getUnsavedWorks()) {
      if (!(await work.save())) return returnToUnsavedWork(isUnsaved);
    }
    isUnsaved = (await leaveUnsavedWork()) || isUnsaved; // saving a dialog's work may have changed the icon
    if (!(await storeEditorWork())) {
      returnToUnsavedWork(isUnsaved);
      return onNotStored();
    }
  }
  location.reload();
}

/** Lets the next page mark the editor's work as unsaved instead of this one. Resolves to false if nothing is unsaved. */
async function leaveUnsavedWork(): Promise<boolean> {
  const { hasUnsavedChanges, setHasUnsavedChanges } = useEditorStore.getState();
  if (!hasUnsavedChanges) return false;
  // Set first because the host is told about unsaved work whenever the editor's flag changes.
  saveForNextPage('unsaved-work', true);
  setHasUnsavedChanges(false);
  await new Promise((resolve) => setTimeout(resolve)); // until the editor has removed its `beforeunload` listener
  return true;
}

function returnToUnsavedWork(isUnsaved: boolean): void {
  takeFromPreviousPage('unsaved-work');
  if (isUnsaved) useEditorStore.getState().setHasUnsavedChanges(true);
}
