import { Coins } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { CreditTopUpDialog } from '@/components/account';
import { Button, useMountOnFirstOpen, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AgentCard } from '@/lib/agent/cards';
import { cn } from '@/lib/utils/cn';
import { useCreditsStore } from '@/stores/credits';
import { CardFrame } from './CardFrame';

export interface PaymentCardProps {
  readonly card: AgentCard;
  /** Set when the agent is waiting for an answer. */
  readonly onSkip?: () => void;
  readonly onDismiss?: () => void;
  readonly disabled: boolean;
}

export function PaymentCard({ card, onSkip, onDismiss, disabled }: PaymentCardProps) {
  const { t } = useLanguage();
  const texts = t.agent.chat.paymentCard;
  const [isTopUpOpen, setIsTopUpOpen] = useState(false);
  const isMounted = useMountOnFirstOpen(isTopUpOpen);
  useOnceBalanceRises(onDismiss);
  const close = onSkip ?? onDismiss;
  return (
    <CardFrame
      title={texts.title}
      description={card.question || texts.description}
      footer={
        <div className="ml-auto flex flex-wrap justify-end gap-2">
          {close && (
            <Button onClick={close} disabled={disabled}>
              {onSkip ? texts.continueLater : t.common.close}
            </Button>
          )}
          <Button variant="primary" icon={<Coins />} onClick={() => setIsTopUpOpen(true)} disabled={disabled}>
            {t.credits.dialog.topUpButton}
          </Button>
        </div>
      }
    >
      <Figures card={card} />
      {isMounted && (
        <CreditTopUpDialog open={isTopUpOpen} onOpenChange={setIsTopUpOpen} onSuccess={() => onDismiss?.()} />
      )}
    </CardFrame>
  );
}

function Figures({ card: { metadata = {} } }: Pick<PaymentCardProps, 'card'>) {
  const { required, available, missing } = useLanguage().t.agent.chat.paymentCard;
  const figures = [
    { label: required, value: metadata.requiredCredits },
    { label: available, value: metadata.availableCredits },
    { label: missing, value: metadata.missingCredits, isShort: true },
  ].filter(({ value }) => Number.isFinite(value));
  if (figures.length === 0) return null;
  return (
    <dl className="flex gap-8">
      {figures.map(({ label, value, isShort }) => (
        <div key={label}>
          <dt className="text-fg-muted">{label}</dt>
          <dd className={cn('font-semibold text-body text-fg tabular-nums', isShort && 'text-warning')}>
            {Number(value).toFixed(2)}
          </dd>
        </div>
      ))}
    </dl>
  );
}

/** Runs `callback` when the balance rises, because the user may complete a purchase after closing the top-up dialog. */
function useOnceBalanceRises(callback: (() => void) | undefined): void {
  const balance = useCreditsStore((state) => state.balance);
  const before = useRef(balance);
  const run = useStableCallback(() => callback?.());
  useEffect(() => {
    const hasRisen = before.current !== null && balance !== null && balance > before.current;
    if (balance !== null) before.current = balance;
    if (hasRisen) run();
  }, [balance, run]);
}
