/*
 * Turns an update's status into the sentences that the panel shows. The functions take the
 * dictionary as an argument and hold no state, so they work outside of components too. A null
 * result means that there is nothing to say.
 */
import type { UpdateProgress, UpdateStatus } from '@/desktop/shared/updates';
import { fillPlaceholders, type UiDictionary } from '@/i18n';
import { formatByteSize } from './format-byte-size';

export type UpdateTexts = UiDictionary['userSettings']['about']['updates'];

/** Describes the update's phase. Returns null while idle. */
export function describePhase(
  { phase, error, availableVersion }: Pick<UpdateStatus, 'phase' | 'error' | 'availableVersion'>,
  texts: UpdateTexts,
): string | null {
  // There is no default case: under strict null checks, a phase added to the union without a case
  // here fails to compile.
  switch (phase) {
    case 'idle':
      return null;
    case 'disabled':
      // || instead of ?? makes an empty error fall back to the general text as well.
      return error || texts.disabled;
    case 'checking':
      return texts.checking;
    case 'available':
      return availableVersion ? fillPlaceholders(texts.available, { version: availableVersion }) : texts.newVersion;
    case 'not-available':
      return texts.upToDate;
    case 'downloading':
      return texts.downloading;
    case 'downloaded':
      return texts.downloaded;
    case 'installing':
      return texts.installing;
    case 'error':
      return error || texts.checkFailed;
  }
}

export function describeProgress(progress: UpdateProgress | null, texts: UpdateTexts): string | null {
  if (!progress) return null;
  const percent = Math.round(progress.percent);
  // Written as a negation so that NaN also counts as an unknown total. Only the percentage is
  // shown then.
  if (!(progress.total > 0)) return fillPlaceholders(texts.progressPercent, { percent });
  return fillPlaceholders(texts.progressWithTotal, {
    percent,
    transferred: formatByteSize(progress.transferred),
    total: formatByteSize(progress.total),
  });
}

/**
 * Created once when the module loads. The undefined locale selects the runtime's default, not the
 * language chosen in the application.
 */
const timeFormat = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

/**
 * Zero counts as "not checked" just like null.
 */
export function describeLastCheck(lastCheckedAt: number | null, texts: UpdateTexts): string {
  return lastCheckedAt
    ? fillPlaceholders(texts.lastChecked, { time: timeFormat.format(lastCheckedAt) })
    : texts.notChecked;
}
