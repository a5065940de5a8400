import { Coins, LogIn, Pause, Sparkles, X } from 'lucide-react';
import type { ReactNode } from 'react';
import type { IconSetGenerationPlan } from '@/client/iconset/generation-plan';
import { Button, Progress } from '@/components/ui';
import { fillPlaceholders } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import { useIconSetTexts } from '../use-icon-set-texts';
import { usePausing } from '../use-pausing';
import { countPlanSheets, type SetPrice } from './brief';

export interface GenerationFooterProps extends SetPrice {
  readonly isSignedIn: boolean;
  readonly balance: number | null;
  readonly hasBalanceError: boolean;
  readonly isBalanceLoading: boolean;
  readonly onRetryBalance: () => void;
  readonly message: string | null;
  readonly plan: IconSetGenerationPlan | null;
  readonly isRunning: boolean;
  readonly areModelsLoading: boolean;
  readonly onPause: () => void;
  readonly onDiscard: () => void;
  readonly onStart: () => void;
}

const formatAmount = (units: number | null) => (units === null ? '—' : formatCreditUnits(units));

/** The price, the set's progress, and the button for the next step. */
export function GenerationFooter(props: GenerationFooterProps) {
  const { isSignedIn, balance, estimate, balanceAfter, shortfall, message, plan } = props;
  const t = useIconSetTexts();
  return (
    <>
      {message && (
        <p
          role="alert"
          aria-live="assertive"
          className="max-h-20 select-text overflow-y-auto break-words text-destructive"
        >
          {message}
        </p>
      )}
      <div className="flex flex-col gap-1">
        <Amount name={t.costPerSet}>
          <strong className="font-semibold text-fg">{formatAmount(estimate)}</strong>
        </Amount>
        {isSignedIn && (
          <Amount name={`${t.balance} → ${t.afterGeneration}`}>
            {formatAmount(balance)} → <strong className="font-semibold text-fg">{formatAmount(balanceAfter)}</strong>
          </Amount>
        )}
        {isSignedIn && shortfall > 0 && (
          <p className="text-warning">{fillPlaceholders(t.shortfall, { amount: formatCreditUnits(shortfall) })}</p>
        )}
        {isSignedIn && balance === null && props.hasBalanceError && (
          <div className="flex items-center justify-between gap-2">
            <span role="alert" className="text-destructive">
              {t.balanceError}
            </span>
            <Button size="sm" disabled={props.isBalanceLoading} onClick={props.onRetryBalance}>
              {t.retry}
            </Button>
          </div>
        )}
      </div>
      {plan && <BatchLine {...props} plan={plan} />}
      <MainButton {...props} />
    </>
  );
}

const Amount = ({ name, children }: { readonly name: string; readonly children: ReactNode }) => (
  <div className="flex items-center justify-between gap-3 text-fg-muted">
    <span>{name}</span>
    <span className="tabular-nums">{children}</span>
  </div>
);

type BatchLineProps = Pick<GenerationFooterProps, 'isRunning' | 'onPause' | 'onDiscard'> & {
  readonly plan: IconSetGenerationPlan;
};

function BatchLine({ plan, isRunning, onPause, onDiscard }: BatchLineProps) {
  const t = useIconSetTexts();
  const { isPausing, pause } = usePausing(isRunning, onPause);
  const { current, total } = countPlanSheets(plan);
  const text = fillPlaceholders(t.batchProgress, { current, total });
  return (
    <div>
      <div className="mb-1 flex items-center justify-between">
        <span role="status" aria-live="polite" className="font-medium text-fg tabular-nums">
          {text}
        </span>
        {isRunning ? (
          <Button variant="ghost" size="sm" icon={<Pause />} className="-mr-2" busy={isPausing} onClick={pause}>
            {t.pause}
          </Button>
        ) : (
          <Button
            variant="ghost"
            size="sm"
            icon={<X />}
            className="-mr-2"
            hasCooldown // the second half of a double click on "Pause" lands here
            onClick={onDiscard}
          >
            {t.cancel}
          </Button>
        )}
      </div>
      <Progress label={text} value={((current - 1) / total) * 100} />
    </div>
  );
}

function MainButton(props: GenerationFooterProps) {
  const { isSignedIn, isRunning, shortfall, plan, balance, estimate, areModelsLoading, onStart } = props;
  const t = useIconSetTexts();
  const isBalanceTooLow = isSignedIn && !isRunning && shortfall > 0;
  const label = !isSignedIn
    ? t.signIn
    : isRunning
      ? t.generating
      : isBalanceTooLow
        ? t.addCredits
        : plan
          ? t.resume
          : t.generate;
  const isUnknown = isSignedIn && (balance === null || estimate === null);
  return (
    <Button
      size="action"
      variant={!isSignedIn || isBalanceTooLow ? 'secondary' : 'tonal'}
      icon={!isSignedIn ? <LogIn /> : isBalanceTooLow ? <Coins /> : <Sparkles />}
      aria-description={isSignedIn && !isBalanceTooLow ? formatAmount(estimate) : undefined}
      busy={isRunning}
      disabled={!isRunning && (areModelsLoading || isUnknown)}
      onClick={onStart}
    >
      {label}
    </Button>
  );
}
