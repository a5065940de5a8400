import { RefreshCw, X } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { getIconSetCollectionId, type IconSetCollection } from '@/client/iconset/sheets';
import type { FailedIconSetJob, IconSetJob } from '@/client/iconset/workspace/session';
import { Button, IconButton, Notice, PanelHeader, Spinner, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { useIconSetTexts } from '../use-icon-set-texts';
import { watchView } from '../watch-view';
import { IconSetLibraryCard } from './IconSetLibraryCard';
import type { IconSetActions } from './IconSetLibraryCardMenu';
import { type LibraryView, layOutLibrary } from './library-layout';

export interface IconSetLibraryProps {
  readonly entries: readonly IconSetCollection[];
  /** Shown at the right end of the header. */
  readonly headerAction?: ReactNode;
  /** The collection that is shown. */
  readonly selectedId: string | null;
  readonly loading: boolean;
  readonly hasMore: boolean;
  readonly error: boolean;
  readonly activeJobs: readonly IconSetJob[];
  readonly failedJobs: readonly FailedIconSetJob[];
  /** Set when there is a list to load: a user's, or that of this device. */
  readonly signedIn: boolean;
  readonly resetKey: number;
  readonly onLoadMore: () => void;
  readonly onRefresh: () => void;
  readonly onDismissJob: (jobId: string) => void;
  readonly actions: IconSetActions;
}

/** More sets are loaded when the end of the list is closer than this, in pixels. */
const END_MARGIN = 240;

export function IconSetLibrary({ headerAction, activeJobs, failedJobs, onDismissJob, ...list }: IconSetLibraryProps) {
  const t = useIconSetTexts();
  const { close } = useLanguage().t.common;
  const { loading, signedIn, onRefresh } = list;
  return (
    <section aria-label={t.library} className="flex min-h-0 flex-1 flex-col">
      <PanelHeader title={t.library} badge={activeJobs.length > 0 && <Pending count={activeJobs.length} />}>
        <IconButton
          label={t.refresh}
          icon={<RefreshCw className={cn(loading && 'animate-spin')} />}
          disabled={loading || !signedIn}
          onClick={onRefresh}
        />
        {headerAction}
      </PanelHeader>
      {failedJobs.length > 0 && (
        <div className="flex max-h-30 shrink-0 flex-col gap-1 overflow-y-auto px-3 pb-2">
          {failedJobs.map(({ jobId, errorMessage }) => (
            <Notice key={jobId} className="relative pr-8">
              {errorMessage}
              <button
                type="button"
                aria-label={close}
                className="absolute top-1 right-1 flex size-6 items-center justify-center rounded-chip hover:bg-control"
                onClick={() => onDismissJob(jobId)}
              >
                <X className="size-3.5" />
              </button>
            </Notice>
          ))}
        </div>
      )}
      <Cards {...list} />
    </section>
  );
}

function Pending({ count }: { readonly count: number }) {
  const { pending } = useIconSetTexts();
  return (
    <span
      title={pending}
      className="ml-1 flex min-w-0 shrink-[9999] items-center gap-2 text-fg-muted text-meta [&_svg]:size-3.5"
    >
      <Spinner className="text-primary" />
      <span className="truncate">{pending}</span>
      {count > 1 && <span className="shrink-0 tabular-nums">{count}</span>}
    </span>
  );
}

type CardsProps = Omit<IconSetLibraryProps, 'headerAction' | 'activeJobs' | 'failedJobs' | 'onDismissJob'>;

function Cards({ entries, selectedId, loading, hasMore, error, resetKey, onLoadMore, onRefresh, actions }: CardsProps) {
  const t = useIconSetTexts();
  const area = useRef<HTMLDivElement>(null);
  const view = useLibraryView(area);
  const { columns, pitch, rows, firstRow, endRow } = layOutLibrary(view, entries.length);
  useLayoutEffect(() => {
    area.current?.scrollTo({ top: 0 });
  }, [resetKey]);

  const loadMore = useStableCallback(onLoadMore);
  const left = rows * pitch + 24 - view.scrollTop - view.height;
  const isEndNear = view.width > 0 && left < END_MARGIN;
  const canLoadMore = hasMore && !error && !loading;
  useEffect(() => {
    if (isEndNear && canLoadMore) loadMore();
  }, [isEndNear, canLoadMore, loadMore]);

  return (
    <div ref={area} className="min-h-0 flex-1 overflow-y-auto p-3 pt-1">
      <div className="relative" style={{ height: rows * pitch }}>
        {view.width > 0 &&
          entries.slice(firstRow * columns, endRow * columns).map((set, place) => {
            const id = getIconSetCollectionId(set);
            const index = firstRow * columns + place;
            return (
              <div
                key={id}
                className="absolute"
                style={{
                  left: (index % columns) * pitch,
                  top: Math.floor(index / columns) * pitch,
                  width: pitch - 8,
                  height: pitch - 8,
                }}
              >
                <IconSetLibraryCard set={set} isSelected={id === selectedId} actions={actions} />
              </div>
            );
          })}
      </div>
      {error && (
        <div className="flex flex-col items-start gap-2 py-1">
          <p role="alert" className="text-fg-muted">
            {t.libraryError}
          </p>
          <Button disabled={loading} onClick={hasMore ? onLoadMore : onRefresh}>
            {t.retry}
          </Button>
        </div>
      )}
      {loading && (hasMore || entries.length === 0) && (
        <div role="status" aria-label={t.loading} className="flex justify-center py-2 text-fg-muted">
          <Spinner />
        </div>
      )}
      {!loading && !error && entries.length === 0 && <p className="px-1 text-fg-muted">{t.libraryEmpty}</p>}
    </div>
  );
}

const UNKNOWN: LibraryView = { width: 0, height: 0, scrollTop: 0 };

/** Measures the visible part of the list at most once per frame. */
function useLibraryView(area: RefObject<HTMLElement | null>): LibraryView {
  const [view, setView] = useState(UNKNOWN);
  useLayoutEffect(() => {
    const { current } = area;
    if (!current) return;
    return watchView(() => {
      const { clientWidth: width, clientHeight: height, scrollTop } = current;
      if (width === 0) return; // hidden
      setView((last) =>
        last.width === width && last.height === height && last.scrollTop === scrollTop
          ? last
          : { width, height, scrollTop },
      );
    }, current);
  }, [area]);
  return view;
}
