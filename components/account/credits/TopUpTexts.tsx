import { useLanguage } from '@/i18n';
import { type CreditPackage, calculateCreditPackageBonus } from '@/lib/billing/credit-packages';
import { SupportLink } from '../SupportLink';

interface TopUpTextProps {
  readonly selected: CreditPackage;
  readonly hasPaidSubscription: boolean;
}

export function TopUpSummary({ selected, hasPaidSubscription }: TopUpTextProps) {
  const { summary, errors } = useLanguage().t.credits.topup;
  const { bonusCredits } = calculateCreditPackageBonus(selected, hasPaidSubscription);
  const { price } = selected;
  return (
    <dl className="grid grid-cols-[1fr_auto] items-baseline gap-y-2 text-body">
      <dt className="text-fg-muted">{summary.totalCredits}</dt>
      <dd className="text-right font-semibold text-fg tabular-nums">
        {selected.credits.toFixed(2)}
        {bonusCredits > 0 && <span className="text-primary"> + {bonusCredits.toFixed(2)}</span>}
      </dd>
      <dt className="text-fg-muted">{summary.total}</dt>
      <dd className="text-right">
        <span className="block font-semibold text-fg text-title tabular-nums">
          {price === undefined ? errors.priceUnavailable : `$${price.toFixed(2)}`}
        </span>
        <span className="block text-fg-muted text-ui">
          {price === undefined ? errors.priceUnavailableHint : summary.updatedAtCheckout}
        </span>
      </dd>
    </dl>
  );
}

export function TopUpNotes({
  selected,
  hasPaidSubscription,
}: {
  readonly selected: CreditPackage | null;
  readonly hasPaidSubscription: boolean;
}) {
  const { t } = useLanguage();
  const { notice, footer } = t.credits.topup;
  const hasBonus = selected && calculateCreditPackageBonus(selected, hasPaidSubscription).bonusCredits > 0;
  const link = 'underline decoration-line-strong underline-offset-4 transition-colors hover:text-fg';
  return (
    <div className="flex flex-col gap-1 text-fg-muted text-meta">
      <p>
        <span className="text-fg">{notice.title}:</span> {notice.description}
      </p>
      {hasBonus && (
        <p>
          <span className="text-fg">{notice.bonusTitle}:</span> {notice.bonusDescription}
        </p>
      )}
      <p>{footer}</p>
      <p className="mt-1 flex gap-1.5">
        <a href="/terms-of-service" target="_blank" rel="noreferrer" className={link}>
          {t.auth.termsOfService}
        </a>
        ·<SupportLink className={link}>{t.common.support}</SupportLink>
      </p>
    </div>
  );
}
