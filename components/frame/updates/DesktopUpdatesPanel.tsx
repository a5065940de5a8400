/*
 * Shows the state of the desktop application's updates and the buttons that move an update
 * forward. useUpdatePanel supplies the status, the action in progress and its error, and the
 * functions from update-texts turn them into sentences. A click goes back through run, and its
 * outcome arrives as a new status or error that renders the section again. The phase decides on
 * the progress bar and the check button, while canDownload and canInstall decide on the other two.
 */
import { Download, RefreshCw, RotateCcw, TriangleAlert } from 'lucide-react';
import { Button, Progress, Spinner } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import type { UpdatePhase } from '@/desktop/shared/updates';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { describeLastCheck, describePhase, describeProgress } from './update-texts';
import { useUpdatePanel } from './use-update-panel';

/**
 * These phases show a spinner in the heading.
 */
const BUSY_PHASES: ReadonlySet<UpdatePhase> = new Set(['checking', 'downloading', 'installing']);
/**
 * The check button is left out once an update is being fetched, is ready or is being installed.
 * 'available' is not listed, so checking again stays possible beside the download button.
 */
const PHASES_WITHOUT_CHECK: ReadonlySet<UpdatePhase> = new Set(['downloading', 'downloaded', 'installing']);

export interface DesktopUpdatesPanelProps {
  readonly className?: string;
}

/** Lets the user check for an update, download it and install it. */
export function DesktopUpdatesPanel(props: DesktopUpdatesPanelProps) {
  // The check stands outside UpdatesPanel so that its hooks, and with them the subscription to
  // status updates, run on the desktop only.
  return isDesktopRuntime() ? <UpdatesPanel {...props} /> : null;
}

function UpdatesPanel({ className }: DesktopUpdatesPanelProps) {
  const { updates: texts } = useLanguage().t.userSettings.about;
  const { status, running, actionError, run } = useUpdatePanel(texts);
  const { phase, progress, canDownload, canInstall } = status;
  // An action's own error takes precedence over the text for the phase. When both are null, as in
  // an idle panel, the message paragraph is left out.
  const message = actionError ?? describePhase(status, texts);
  // running covers the time from the click until the call settles. phase also covers a check that
  // this panel did not start.
  const isChecking = running === 'check' || phase === 'checking';
  const isInstalling = running === 'install' || phase === 'installing';

  // progress can still be null while downloading: the bar then stands at 0 and its text is empty.
  // The download button gives way to the install button as soon as canInstall is set, so the two
  // are not shown together.
  return (
    <section className={cn('rounded-card bg-well px-4 py-3 text-left', className)}>
      <div className="flex h-5 items-center gap-2">
        <RefreshCw className="size-4 text-fg-muted" />
        <h3 className="flex-1 font-semibold text-body text-fg">{texts.title}</h3>
        <PhaseMark phase={phase} hasFailed={actionError !== null} />
      </div>
      {phase === 'downloading' && (
        <div className="mt-3">
          <Progress value={progress?.percent ?? 0} label={texts.downloading} />
          <p className="mt-1.5 text-fg-muted text-ui tabular-nums">{describeProgress(progress, texts)}</p>
        </div>
      )}
      <div className="mt-2 flex flex-wrap items-end justify-between gap-3">
        <div className="min-w-48 flex-1 text-ui leading-4.5">
          <p className="text-fg-faint">{describeLastCheck(status.lastCheckedAt, texts)}</p>
          {message && (
            <p
              role="status"
              className={cn('select-text break-words', actionError === null ? 'text-fg-muted' : 'text-warning')}
            >
              {message}
            </p>
          )}
        </div>
        <div className="ml-auto flex flex-wrap justify-end gap-2">
          {!PHASES_WITHOUT_CHECK.has(phase) && (
            <Button
              className="border border-line"
              disabled={isChecking}
              icon={isChecking ? <Spinner /> : <RefreshCw />}
              onClick={() => run('check')}
            >
              {texts.checkForUpdates}
            </Button>
          )}
          {!canInstall && canDownload && (
            <Button
              variant="primary"
              disabled={running === 'download'}
              icon={running === 'download' ? <Spinner /> : <Download />}
              onClick={() => run('download')}
            >
              {texts.downloadUpdate}
            </Button>
          )}
          {canInstall && (
            <Button
              variant="primary"
              disabled={isInstalling}
              icon={isInstalling ? <Spinner /> : <RotateCcw />}
              onClick={() => run('install')}
            >
              {texts.restartInstall}
            </Button>
          )}
        </div>
      </div>
    </section>
  );
}

function PhaseMark({ phase, hasFailed }: { readonly phase: UpdatePhase; readonly hasFailed: boolean }) {
  // A busy phase wins over a failure in the heading. The error's text below is not affected.
  if (BUSY_PHASES.has(phase)) return <Spinner className="text-fg-muted" />;
  return hasFailed || phase === 'error' ? <TriangleAlert className="size-4 text-warning" /> : null;
}
