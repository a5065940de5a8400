import { Check } from 'lucide-react';
import { useLanguage } from '@/i18n';
import { type CreditPackage, calculateCreditPackageBonus } from '@/lib/billing/credit-packages';
import { cn } from '@/lib/utils/cn';

interface PackageGridProps {
  readonly packages: readonly CreditPackage[];
  readonly selectedId: string | null;
  readonly hasPaidSubscription: boolean;
  readonly onSelect: (id: string) => void;
}

export function PackageGrid({ packages, selectedId, hasPaidSubscription, onSelect }: PackageGridProps) {
  const { credits: unit } = useLanguage().t.credits.topup.packages;
  return (
    <div className="grid grid-cols-3 gap-2">
      {packages.map((option) => {
        const { bonusPercent } = calculateCreditPackageBonus(option, hasPaidSubscription);
        const isSelected = option.id === selectedId;
        return (
          <button
            key={option.id}
            type="button"
            data-package-id={option.id}
            aria-pressed={isSelected}
            onClick={() => onSelect(option.id)}
            className={cn(
              'relative h-16 rounded-card border px-3 text-left transition-colors',
              isSelected ? 'border-primary-line bg-primary-soft' : 'border-transparent bg-well hover:bg-control-hover',
            )}
          >
            <span className="block font-semibold text-fg text-title tabular-nums">{option.credits.toFixed(2)}</span>
            <span className="block text-fg-muted text-ui">{unit}</span>
            {bonusPercent > 0 && (
              <span className="absolute right-2 bottom-2 rounded-full bg-primary-soft px-1.5 font-semibold text-meta text-primary">
                +{bonusPercent}%
              </span>
            )}
            {isSelected && (
              <span className="absolute top-1.5 right-1.5 flex size-3.5 items-center justify-center rounded-full bg-primary text-on-primary">
                <Check className="size-2.5" strokeWidth={3} />
              </span>
            )}
          </button>
        );
      })}
    </div>
  );
}
