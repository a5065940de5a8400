import { useEffect, useRef } from 'react';
import { ToastAction } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { UpdateInstallResult } from '@/desktop/shared/updates';
import { fillPlaceholders, useLanguage } from '@/i18n';
import { toast } from '@/stores/toast';
import { followUpdates } from './follow-updates';
import type { UpdateTexts } from './update-texts';

/** Leaves time to decide. */
const LONG_TOAST_MS = 30_000;

/** Announces in toasts that an update is ready, and how the last installation went. Renders nothing itself. */
export function DesktopUpdateToast({ suppressToast = false }: { readonly suppressToast?: boolean }) {
  const { t, loading } = useLanguage();
  const texts = t.userSettings.about.updates;
  const announced = useRef('');

  useEffect(() => {
    const updates = getDesktopBridge()?.updates;
    if (loading || suppressToast || !updates) return;

    // The host reports the result only once, so it is shown even if this effect has run again in the meantime.
    updates.consumeInstallResult().then(
      (result) => {
        if (result) showInstallResult(result, texts);
      },
      (error) => console.warn('Failed to consume the Desktop install result:', error),
    );

    let isInstalling = false;
    return followUpdates(({ phase, compatibility, availableVersion, currentVersion, error }) => {
      const hasFailed = isInstalling && phase !== 'installing' && error !== null;
      isInstalling = phase === 'installing';
      if (hasFailed) return showInstallFailure(error, texts);
      // A required update has its own notice.
      if (phase !== 'downloaded' || compatibility.required) return;
      const key = `${phase}:${availableVersion ?? currentVersion}`;
      if (key === announced.current) return;
      announced.current = key;
      showUpdateReady(texts);
    });
  }, [loading, suppressToast, texts]);

  return null;
}

function showUpdateReady(texts: UpdateTexts): void {
  toast({
    title: texts.toastTitle,
    description: <span className="whitespace-nowrap">{texts.toastDescription}</span>,
    duration: LONG_TOAST_MS,
    action: (
      <ToastAction variant="primary" altText={texts.toastAltText} onClick={() => runQuietly('install')}>
        {texts.toastAction}
      </ToastAction>
    ),
  });
}

/** Explains why the application is still running. */
function showInstallFailure(description: string, texts: UpdateTexts): void {
  toast({ title: texts.installFailedTitle, description, variant: 'destructive', duration: LONG_TOAST_MS });
}

function showInstallResult(result: UpdateInstallResult, texts: UpdateTexts): void {
  if (result.status === 'succeeded') {
    toast({
      title: texts.installSuccessTitle,
      description: fillPlaceholders(texts.installSuccessDescription, { version: result.toVersion }),
      variant: 'success',
    });
    return;
  }
  toast({
    title: texts.installFailedTitle,
    description: fillPlaceholders(texts.installFailedDescription, { version: result.targetVersion }),
    variant: 'destructive',
    duration: LONG_TOAST_MS,
    action: (
      <ToastAction altText={texts.checkForUpdates} onClick={() => runQuietly('check')}>
        {texts.checkForUpdates}
      </ToastAction>
    ),
  });
}

/** Only logs errors because the outcome is visible wherever the update's status is shown. */
async function runQuietly(action: 'check' | 'install'): Promise<void> {
  try {
    await getDesktopBridge()?.updates[action]();
  } catch (error) {
    console.warn('[Updates] The update action failed:', error);
  }
}
