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

/** The notices of the list that the user has not dismissed yet. */
export function useSiteNotices(notices: readonly SiteNotice[], storageKey: string) {
  /** Null until the stored one was read. */
  const [seen, setSeen] = useState<SiteNoticeSeenMap | null>(null);
  const { report, retries } = useSeenReports();

  // Runs again with each retry, to report what the service hasn't heard of yet.
  useEffect(() => {
    const stored = readSiteNoticeSeenMap(storageKey);
    const known = notices.filter((notice) => isSiteNoticeSeen(notice, stored));
    // What was dismissed here counts even if it could not be stored.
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

/** Tells the service once of each notice, and tries again until it has heard. */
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
