import { CloudDownload, TriangleAlert } from 'lucide-react';
import { desktopCloudSyncManager } from '@/client/sync/cloud-sync-manager';
import { Button, Progress, Spinner } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import type { SyncCounts } from '@/desktop/shared/sync';
import { useLanguage } from '@/i18n';
import { describeServiceFailure } from '@/lib/utils/describe-error';
import { describeSyncStatus, getSyncPercent, hasSyncFailures, isSyncRunning } from './sync-status-rules';
import { useSyncStatus } from './use-sync-status';

/** The progress of this device's cloud sync. Renders nothing outside the desktop application. */
export function DesktopSyncStatusCard() {
  return isDesktopRuntime() ? <StatusCard /> : null;
}

function StatusCard() {
  const { errors, userSettings } = useLanguage().t;
  const texts = userSettings.desktopSync;
  const { progress, isLoading, canSync } = useSyncStatus();
  const reason = progress.reason && describeServiceFailure(progress.reason, errors);
  const isRunning = isSyncRunning(progress);
  const hasFailures = hasSyncFailures(progress);
  const control = (work: Promise<void>) => {
    // The manager reports the outcome to all its listeners.
    work.catch((error) => console.warn('[DesktopSync] Failed to start or pause the sync:', error));
  };
  return (
    <section aria-label={texts.title} className="mt-2.5 rounded-card bg-well p-2.5">
      <div className="flex gap-2.5">
        <CloudDownload className="mt-0.5 size-4 shrink-0 text-fg-muted" />
        <div className="min-w-0 flex-1">
          <h4 className="font-medium text-body text-fg">{texts.title}</h4>
          <p role="status" className="break-words text-fg-muted text-ui">
            {describeSyncStatus({ ...progress, reason }, texts)}
          </p>
        </div>
        {(isLoading || isRunning) && <Spinner className="mt-0.5 text-fg-muted" />}
      </div>
      <Progress
        value={getSyncPercent(progress)}
        label={texts.title}
        color={hasFailures ? 'bg-warning' : undefined}
        className="my-2.5"
      />
      <div className="flex min-h-control-sm items-center gap-4 text-ui">
        <Count label={texts.labels.materials} counts={progress.materials} />
        <Count label={texts.labels.history} counts={progress.history} />
        {isRunning ? (
          <Button size="sm" className="ml-auto" onClick={() => control(desktopCloudSyncManager.pause())}>
            {texts.actions.pause}
          </Button>
        ) : (
          <Button
            size="sm"
            className="ml-auto"
            disabled={!canSync || isLoading}
            onClick={() => control(desktopCloudSyncManager.startFullSync())}
          >
            {hasFailures ? texts.actions.retry : texts.actions.fetchAll}
          </Button>
        )}
      </div>
      {hasFailures && (
        <p className="flex items-center gap-1.5 text-ui text-warning">
          <TriangleAlert className="size-3.5" />
          {texts.failures}
        </p>
      )}
    </section>
  );
}

function Count({ label, counts: { synced, total } }: { readonly label: string; readonly counts: SyncCounts }) {
  return (
    <span className="text-fg-muted">
      {label}: <span className="font-medium text-fg tabular-nums">{`${synced}/${total}`}</span>
    </span>
  );
}
