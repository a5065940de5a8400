import { Button, Notice } from '@/components/ui';
import { fillPlaceholders } from '@/i18n';
import type { IconSetCell, UnreadableIcon } from '@/lib/icon-set/crops';
import { useFailureText, useIconSetProblemTexts, useIconSetTexts } from '../use-icon-set-texts';

/** Lists the first names, and how many more there are. */
export function listNames(icons: readonly IconSetCell[], maxCount = 12): string {
  const names = icons.slice(0, maxCount).map(({ name }) => name);
  return [...names, ...(icons.length > maxCount ? [`… +${icons.length - maxCount}`] : [])].join(', ');
}

export interface UnreadableIconNoticesProps {
  readonly icons: readonly UnreadableIcon[];
  readonly onRetry: () => void;
}

/** Lists the icons whose images are unavailable, with one notice for each reason. */
export function UnreadableIconNotices({ icons, onRetry }: UnreadableIconNoticesProps) {
  const t = useIconSetTexts();
  const problems = useIconSetProblemTexts();
  const describe = useFailureText();
  const groups = Map.groupBy(icons, ({ reason, canReload }) => JSON.stringify([canReload, reason]));
  return [...groups].map(([key, own]) => {
    const [{ canReload = false, reason = '' } = {}] = own;
    const text = canReload ? problems.unloaded : problems.unreadable;
    return (
      <Notice key={key} className="mb-3">
        <p>{fillPlaceholders(text, { names: listNames(own) })}</p>
        <p>
          {describe(reason)}
          {own.some(({ hasOlderImage }) => hasOlderImage) && ` ${problems.olderShown}`}
        </p>
        {canReload && (
          <Button size="sm" className="mt-1.5" onClick={onRetry}>
            {t.retry}
          </Button>
        )}
      </Notice>
    );
  });
}
