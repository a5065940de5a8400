// Converts the feed's release, and the progress of a download, to fields of the update status.
import type { UpdateProgress, UpdateStatus } from '@/desktop/shared/updates';
import { isRecord } from '@/lib/utils/records';
import type { FeedRelease } from './feed';

type ReleaseFields = Pick<UpdateStatus, 'availableVersion' | 'releaseName' | 'releaseDate' | 'releaseNotes'>;

export const toReleaseFields = ({ version, releaseName, releaseDate, releaseNotes }: FeedRelease): ReleaseFields => ({
  availableVersion: version,
  releaseName,
  releaseDate,
  releaseNotes: normalizeReleaseNotes(releaseNotes),
});

/** Accepts a text, or a list of texts and `{note}` records. */
export function normalizeReleaseNotes(notes: unknown): string | null {
  if (typeof notes === 'string') return notes || null;
  if (!Array.isArray(notes)) return null;
  return notes.map(readNote).filter(Boolean).join('\n');
}

function readNote(entry: unknown): string {
  if (typeof entry === 'string') return entry;
  return isRecord(entry) && entry.note ? String(entry.note) : '';
}

/** Replaces values that aren't numbers, which occur when the server doesn't report the size. */
export const progressToStatus = ({ percent, transferred, total, bytesPerSecond }: UpdateProgress): UpdateProgress => ({
  percent: Math.min(Math.max(percent || 0, 0), 100),
  transferred: transferred || 0,
  total: total || 0,
  bytesPerSecond: bytesPerSecond || 0,
});
