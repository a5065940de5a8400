import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import {
  addSeenNotice,
  isSiteNoticeSeen,
  markSiteNoticesSeen,
  persistSiteNoticeSeenMap,
  readSiteNoticeSeenMap,
  type SiteNoticeSeenMap,
} from './seen-notices';
import type { SiteNotice } from './site-notice';

const RETRY_DELAY_MS = 2000;

export function useSiteNotices(notices: readonly SiteNotice[], storageKey: string) {
  /** Null until the stored map has been read. */
  const [seen, setSeen] = useState<SiteNoticeSeenMap | null>(null);
  const { report, retries } = useSeenReports();

  // Runs again with each retry, to report notices that couldn't be reported before.
  useEffect(() => {
    const stored = readSiteNoticeSeenMap(storageKey);
    const known = notices.filter((notice) => isSiteNoticeSeen(notice, stored));
    // Notices dismissed in this page stay dismissed even if that couldn't be stored.
    setSeen((before) => known.reduce(addSeenNotice, { ...stored, ...before }));
    report(known, 'Failed to migrate legacy seen site notices:');
  }, [notices, storageKey, report, retries]);

  useEffect(() => {
    if (seen) persistSiteNoticeSeenMap(seen, storageKey);
  }, [seen, storageKey]);

  const visible = useMemo(
    () => (seen ? notices.filter((notice) => !isSiteNoticeSeen(notice, seen)) : []),
    [notices, seen],
  );
  useEffect(() => report(visible, 'Failed to mark visible site notices as seen:'), [visible, report, retries]);

  const dismiss = (notice: SiteNotice) => setSeen((before) => addSeenNotice(before ?? {}, notice));
  return { visible, dismiss };
}

/** Reports each notice to the service once, and retries until that succeeds. */
function useSeenReports() {
  const [retries, setRetries] = useState(0);
  const reported = useRef(new Set<string>());
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());
  useEffect(() => {
    const pending = timers.current;
    return () => pending.forEach(clearTimeout);
  }, []);

  const report = useCallback((notices: readonly SiteNotice[], failure: string) => {
    const ids = notices
      .filter(({ id, payload }) => payload?.localOnly !== true && !reported.current.has(id))
      .map(({ id }) => id);
    for (const id of ids) reported.current.add(id);
    markSiteNoticesSeen(ids).catch((error) => {
      console.error(failure, error);
      for (const id of ids) reported.current.delete(id);
      timers.current.add(setTimeout(() => setRetries((count) => count + 1), RETRY_DELAY_MS));
    });
  }, []);
  return { report, retries };
}
