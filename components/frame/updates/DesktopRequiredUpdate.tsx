import { Download, RefreshCw, RotateCcw } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { Announcement, Button, Progress, Spinner } from '@/components/ui';
import { getDesktopBridge, getDesktopPublicUrl } from '@/desktop/bridge/client.page';
import type { UpdatePhase, UpdateStatus } from '@/desktop/shared/updates';
import { fillPlaceholders, useLanguage } from '@/i18n';
import { followUpdates } from './follow-updates';

const BUSY_PHASES: ReadonlySet<UpdatePhase> = new Set(['checking', 'downloading', 'installing']);
const ACTIONS = {
  install: { text: 'restartInstall', icon: <RotateCcw /> },
  download: { text: 'downloadUpdate', icon: <Download /> },
  check: { text: 'checkForUpdates', icon: <RefreshCw /> },
} as const;

function chooseAction(status: UpdateStatus | null): keyof typeof ACTIONS {
  if (status?.canInstall) return 'install';
  return status?.canDownload ? 'download' : 'check';
}

/** Shown at the bottom of the window while the service requires a newer version. */
export function DesktopRequiredUpdate() {
  const { updates: texts } = useLanguage().t.userSettings.about;
  const titleId = useId();
  const [status, setStatus] = useState<UpdateStatus | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);

  useEffect(() => {
    if (location.pathname.includes('export-worker')) return;
    return followUpdates(setStatus, (first) => setStatus((pushed) => pushed ?? first));
  }, []);

  const compatibility = status?.compatibility;
  const isRequired = compatibility?.required === true;
  const description = isRequired
    ? fillPlaceholders(texts.requiredDescription, { version: compatibility.minimumVersion ?? '' })
    : '';
  const mayRetry = hasFailed || status?.phase === 'error' || compatibility?.error === true;
  const action = chooseAction(status);
  const isWorking = isBusy || (status !== null && BUSY_PHASES.has(status.phase));

  const act = async () => {
    if (isBusy) return;
    setIsBusy(true);
    setHasFailed(false);
    try {
      await getDesktopBridge()?.updates[action]();
    } catch {
      setHasFailed(true);
    }
    setIsBusy(false);
  };
  const openDownloadPage = async () => {
    try {
      await getDesktopBridge()?.app.openExternal(getDesktopPublicUrl('/download'));
    } catch {
      setHasFailed(true);
    }
  };

  return (
    <>
      <Announcement>{isRequired && mayRetry ? `${description} ${texts.requiredRetry}` : description}</Announcement>
      {isRequired && (
        <section
          aria-labelledby={titleId}
          data-required-update
          // Leaves the column with the export free. Hidden while a dialog is open, which would cover half of it.
          className="lg:max-w-[min(512px,100vw-2*var(--spacing-sidebar)-16px)] in-[:root:has([data-modal-ground])]:invisible fixed inset-x-4 bottom-4 z-(--z-drawer) mx-auto max-h-[calc(100dvh-32px)] max-w-lg overflow-y-auto rounded-float bg-float p-4 shadow-menu"
        >
          <h2 id={titleId} className="font-semibold text-body text-fg">
            {texts.requiredTitle}
          </h2>
          <p className="mt-0.5 text-fg-muted text-ui leading-4.5">{description}</p>
          {mayRetry && <p className="mt-1 text-ui text-warning leading-4.5">{texts.requiredRetry}</p>}
          {status?.phase === 'downloading' && (
            <Progress className="mt-3" value={status.progress?.percent ?? 0} label={texts.downloading} />
          )}
          {status?.phase === 'installing' && (
            <p className="mt-1 text-fg-muted text-ui leading-4.5">{texts.installing}</p>
          )}
          <div className="mt-3 flex flex-wrap justify-end gap-2">
            <Button className="border border-line" onClick={openDownloadPage}>
              {texts.downloadPage}
            </Button>
            <Button
              variant="primary"
              disabled={isWorking}
              icon={isWorking ? <Spinner /> : ACTIONS[action].icon}
              onClick={act}
            >
              {texts[ACTIONS[action].text]}
            </Button>
          </div>
        </section>
      )}
    </>
  );
}
