import { useEffect } from 'react';
import { storeEditorWork } from '@/client/editor/follow-editor';
import { leaveUnsavedMark, restoreUnsavedMark } from '@/client/editor/unsaved-mark';
import { onMissingCode, ToastAction } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { type LanguageCode, type UiDictionary, useLanguage, WORK_NOT_STORED } from '@/i18n';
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
    await leaveUnsavedMark();
    for (const work of getUnsavedWorks()) {
      if (!(await work.save())) return restoreUnsavedMark();
    }
    await leaveUnsavedMark(); // saving a dialog's work may have changed the icon
    if (!(await storeEditorWork())) {
      restoreUnsavedMark();
      return onNotStored();
    }
  }
  location.reload();
}
