import { useLabelTexts, useLanguage } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import type { CreditOverview } from './use-credit-overview';

interface UsageFiguresProps {
  readonly stats: CreditOverview['stats'];
  readonly isCompact: boolean;
}

export function UsageFigures({ stats, isCompact }: UsageFiguresProps) {
  const texts = useLanguage().t.credits.stats;
  const { credits } = useLabelTexts();
  const spent = (units: number) => ({ value: formatCreditUnits(Math.abs(units)), unit: ` ${credits}` });
  const figures = [
    {
      title: texts.totalGenerations,
      hint: texts.lifetimeRuns,
      ...(stats && { value: stats.totalGenerations.toLocaleString('en-US') }),
    },
    { title: texts.last7Days, hint: texts.creditsSpent, ...(stats && spent(stats.consumptionLast7Days)) },
    { title: texts.last30Days, hint: texts.creditsSpent, ...(stats && spent(stats.consumptionLast30Days)) },
  ] as readonly { title: string; hint: string; value?: string; unit?: string }[];
  return (
    <dl className="grid grid-cols-3 divide-x divide-line rounded-card bg-well">
      {figures.map(({ title, hint, value = '—', unit }) => (
        <div key={title} className="min-w-0 px-4 py-2.5">
          <dt className="truncate text-fg-muted text-ui">{title}</dt>
          <dd className="text-fg-muted text-ui">
            <span className="font-semibold text-body text-fg tabular-nums">{value}</span>
            {unit}
          </dd>
          {!isCompact && <dd className="text-fg-muted text-ui">{hint}</dd>}
        </div>
      ))}
    </dl>
  );
}
