/** Stores which notices a user has seen, on this device and in the service. */
import { isRecord } from '@/lib/utils/records';
import type { SiteNotice } from './site-notice';

/** Maps a notice's id or key to the version that was seen. */
export type SiteNoticeSeenMap = Readonly<Record<string, string>>;

export const isSiteNoticeSeen = ({ id, noticeKey, version }: SiteNotice, seen: SiteNoticeSeenMap): boolean =>
  seen[id] === version || seen[noticeKey] === version;

export const addSeenNotice = (seen: SiteNoticeSeenMap, { id, noticeKey, version }: SiteNotice): SiteNoticeSeenMap => ({
  ...seen,
  [id]: version,
  [noticeKey]: version,
});

export function readSiteNoticeSeenMap(storageKey: string): SiteNoticeSeenMap {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? '{}');
    if (!isRecord(stored)) return {};
    const texts = Object.entries(stored).filter((entry): entry is [string, string] => typeof entry[1] === 'string');
    return Object.fromEntries(texts);
  } catch (error) {
    console.error('Failed to read site notices:', error);
    return {};
  }
}

export function persistSiteNoticeSeenMap(seen: SiteNoticeSeenMap, storageKey: string): void {
  try {
    localStorage.setItem(storageKey, JSON.stringify(seen));
  } catch (error) {
    console.error('Failed to persist site notices:', error);
  }
}

/** Sends nothing in the desktop application, which has no notices from the service. */
export async function markSiteNoticesSeen(noticeIds: readonly string[]): Promise<void> {
  if (noticeIds.length === 0) return;
  const response = await fetch('/api/site-notices/seen', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ noticeIds }),
    keepalive: true, // completes even if the page is closed
  });
  if (!response.ok) throw new Error(`Failed to mark site notices as seen: ${response.status}`);
}
