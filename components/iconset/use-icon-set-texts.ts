import { describeQueueError } from '@/client/ai/queue-job';
import { IconSetProblem, PriceIncreasedError } from '@/client/iconset/problem';
import { getIconSetRevision, type IconSetSheet } from '@/client/iconset/sheets';
import { getSetName } from '@/client/iconset/workspace/session';
import { fillPlaceholders, useLanguage } from '@/i18n';
import { ICONSET_OUTPUT_TEXTS, ICONSET_PROBLEM_TEXTS, ICONSET_TEXTS } from '@/i18n/icon-set';

export const useIconSetTexts = () => ICONSET_TEXTS[useLanguage().language];

export const useIconSetOutputTexts = () => ICONSET_OUTPUT_TEXTS[useLanguage().language];

export const useIconSetProblemTexts = () => ICONSET_PROBLEM_TEXTS[useLanguage().language];

/** Adds the version number because all versions of a set have the same name. */
export function getVersionName(sheet: IconSetSheet, sheets: readonly IconSetSheet[], version: string): string {
  const revision = getIconSetRevision(sheets);
  return revision ? `${getSetName(sheet)} · ${version} ${revision.number ?? 2}` : getSetName(sheet);
}

/** Returns a function that describes an error, in the current language if there is a translation. */
export function useFailureText(): (failure: unknown) => string {
  const { errors } = useLanguage().t;
  const problems = useIconSetProblemTexts();
  const { priceChanged } = useIconSetTexts();
  return (failure) => {
    if (failure instanceof PriceIncreasedError) return priceChanged;
    if (!(failure instanceof IconSetProblem)) return describeQueueError(failure, errors);
    return fillPlaceholders(problems[failure.kind], { names: failure.names });
  };
}
