import { useEffect } from 'react';
import { leaveForNextPage, takeFromFormerPage } from '@/client/page/next-page';
import { onMissingCode, ToastAction } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { type UiDictionary, useLanguage } from '@/i18n';
import { useEditorStore } from '@/stores/editor';
import { toast } from '@/stores/toast';
import { getUnsavedWorks } from '@/stores/unsaved-work';

/**
 * Says why something didn't open. Mostly there is a newer version in place of the one that this page belongs to. Shows
 * nothing itself.
 */
export function MissingCodeNotice() {
  const { t } = useLanguage();
  useEffect(() => onMissingCode(() => tell(t)), [t]);
  return null;
}

function tell({ siteNotices, errors }: UiDictionary): void {
  // Without a connection, a browser that reloads the page would have neither the old one nor a new one.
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

/** The host keeps the editor's work for the next page. What lies above it is saved first; browsers ask by themselves. */
async function reload(): Promise<void> {
  if (isDesktopRuntime()) {
    const { hasUnsavedChanges, setHasUnsavedChanges } = useEditorStore.getState();
    if (hasUnsavedChanges) leaveForNextPage('unsaved-work', true); // first: the host hears when the mark goes
    setHasUnsavedChanges(false);
    await new Promise((resolve) => setTimeout(resolve));
    for (const work of getUnsavedWorks()) {
      if (await work.save()) continue;
      takeFromFormerPage('unsaved-work');
      return setHasUnsavedChanges(hasUnsavedChanges);
    }
  }
  location.reload();
}
