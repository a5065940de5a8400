import { useEffect } from 'react';
import { saveForNextPage, takeFromPreviousPage } from '@/client/page/next-page';
import { onMissingCode, ToastAction } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { type UiDictionary, useLanguage } from '@/i18n';
import { useEditorStore } from '@/stores/editor';
import { toast } from '@/stores/toast';
import { getUnsavedWorks } from '@/stores/unsaved-work';

/** Shows a toast when code fails to load, usually because a newer version has replaced the one that this page needs. */
export function MissingCodeNotice() {
  const { t } = useLanguage();
  useEffect(() => onMissingCode(() => showNotice(t)), [t]);
  return null;
}

function showNotice({ siteNotices, errors }: UiDictionary): void {
  // Offline, a reload in the browser would lose this page without loading a new one.
  if (!isDesktopRuntime() && !navigator.onLine) {
    toast({ title: errors.generic, description: errors.network, variant: 'destructive' });
    return;
  }
  const { title, description, action, actionAlt } = siteNotices.appUpdate;
  toast({
    title,
    description,
    duration: 0,
    action: (
      <ToastAction variant="primary" altText={actionAlt} onClick={reload}>
        {action}
      </ToastAction>
    ),
  });
}

/** On the desktop, the editor's work survives the reload, and work in dialogs is saved first. Browsers ask the user. */
async function reload(): Promise<void> {
  if (isDesktopRuntime()) {
    const { hasUnsavedChanges, setHasUnsavedChanges } = useEditorStore.getState();
    // Set first because the host is told about unsaved work whenever the editor's flag changes.
    if (hasUnsavedChanges) saveForNextPage('unsaved-work', true);
    setHasUnsavedChanges(false);
    await new Promise((resolve) => setTimeout(resolve));
    for (const work of getUnsavedWorks()) {
      if (await work.save()) continue;
      takeFromPreviousPage('unsaved-work');
      return setHasUnsavedChanges(hasUnsavedChanges);
    }
  }
  location.reload();
}
