/*
 * Shows the available credits with a top-up button, and below them where the credits come from.
 * The data arrives ready in `overview`, so nothing is loaded here. `BalancePanel` decides between
 * amount, spinner and placeholder, `Breakdown` picks the sources to list, and `Part` draws one of
 * them with its explanation.
 */
import { Wallet } from 'lucide-react';
import { Button, Spinner, Tooltip } from '@/components/ui';
import { useLabelTexts, useLanguage } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import { cn } from '@/lib/utils/cn';
import type { CreditOverview } from './use-credit-overview';

interface BalancePanelProps {
  readonly overview: CreditOverview;
  readonly onTopUp: () => void;
}

/**
 * A null balance shows the spinner while loading and "N/A" otherwise. Zero is a real balance and
 * appears as 0.00, which is why the code compares with null. The breakdown needs both `parts` and
 * a balance, but its row keeps a fixed height so that the panel doesn't jump when it appears.
 */
export function BalancePanel({ overview: { balance, parts, isBalanceLoading }, onTopUp }: BalancePanelProps) {
  const { dialog } = useLanguage().t.credits;
  const { credits } = useLabelTexts();
  return (
    <div className="flex items-end justify-between gap-4">
      <div>
        <p className="text-body text-fg-muted">{dialog.availableBalance}</p>
        <p className="flex h-8 items-center font-semibold text-display text-fg tabular-nums">
          {balance !== null ? (
            <>
              {formatCreditUnits(balance)}
              <span className="ml-2 self-end pb-0.5 font-normal text-body text-fg-muted">{credits}</span>
            </>
          ) : (
            (isBalanceLoading && <Spinner className="size-5" />) || 'N/A'
          )}
        </p>
        <div className="mt-1 flex h-4 gap-4">{parts && balance !== null && <Breakdown parts={parts} />}</div>
      </div>
      <Button variant="primary" size="lg" icon={<Wallet />} onClick={onTopUp}>
        {dialog.topUpButton}
      </Button>
    </div>
  );
}

/**
 * Free and subscription credits are listed only above zero. The purchased entry is always there,
 * so the row is never empty, and it includes bonus credits: 200 bonus and 300 purchased units
 * appear as 5.00.
 */
function Breakdown({ parts }: { readonly parts: NonNullable<CreditOverview['parts']> }) {
  const { breakdown } = useLanguage().t.credits;
  const { freeCredits, subscriptionCredits, bonusCredits, purchasedCredits } = parts;
  return (
    <>
      {freeCredits > 0 && (
        <Part name={breakdown.free} hint={breakdown.freeHint} amount={freeCredits} dot="bg-fg-muted" />
      )}
      {subscriptionCredits > 0 && (
        <Part
          name={breakdown.subscription}
          hint={breakdown.subscriptionHint}
          amount={subscriptionCredits}
          dot="border border-fg-muted"
        />
      )}
      <Part
        name={breakdown.purchased}
        hint={breakdown.purchasedHint}
        amount={bonusCredits + purchasedCredits}
        dot="bg-primary"
      />
    </>
  );
}

interface PartProps {
  readonly name: string;
  readonly hint: string;
  /**
   * In units, where 100 make one credit.
   */
  readonly amount: number;
  /**
   * Classes that fill or outline the round marker, so that the sources can be told apart.
   */
  readonly dot: string;
}

function Part({ name, hint, amount, dot }: PartProps) {
  // The name is repeated as the heading of the tooltip, above the hint.
  const explanation = (
    <>
      <span className="block font-semibold">{name}</span>
      <span className="font-normal text-fg-muted">{hint}</span>
    </>
  );
  return (
    <Tooltip content={explanation} side="bottom">
      <span className="flex items-center gap-1.5 text-fg-muted text-ui">
        <span className={cn('size-2 rounded-full', dot)} />
        {name}
        <span className="font-medium text-fg tabular-nums">{formatCreditUnits(amount)}</span>
      </span>
    </Tooltip>
  );
}
