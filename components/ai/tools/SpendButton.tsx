import { Wallet } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import {
  Button,
  type ButtonSize,
  type ButtonVariant,
  HoverCard,
  HoverCardContent,
  HoverCardTrigger,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import { useIsBalanceTooLow } from './use-is-balance-too-low';

export interface SpendButtonProps {
  /** In hundredths of a credit. */
  readonly cost: number;
  /** Explains the price. Opens above the button on hover. */
  readonly costCard: ReactNode;
  /** Set while the card would cover a message above the button. */
  readonly hidesCost?: boolean;
  readonly variant?: ButtonVariant;
  readonly size: ButtonSize;
  readonly icon?: ReactNode;
  readonly busy: boolean;
  readonly disabled?: boolean;
  readonly onClick: () => void;
  readonly onOpenCreditsDialog: () => void;
  /** The label, which is replaced while the user has to top up first. */
  readonly children: string;
}

/** Starts work that costs credits, or opens the credits dialog when the balance is too low. */
export function SpendButton({
  cost,
  costCard,
  hidesCost = false,
  variant = 'tonal',
  size,
  icon,
  busy,
  disabled = false,
  onClick,
  onOpenCreditsDialog,
  children,
}: SpendButtonProps) {
  const { topUpButton } = useLanguage().t.credits.dialog;
  const isBalanceTooLow = useIsBalanceTooLow(cost) && !busy;
  const [isHovered, setIsHovered] = useState(false);
  return (
    <HoverCard openDelay={200} closeDelay={0} open={isHovered && !hidesCost} onOpenChange={setIsHovered}>
      <HoverCardTrigger asChild>
        <Button
          variant={isBalanceTooLow ? 'secondary' : variant}
          size={size}
          className="w-full [&>span:last-child]:absolute [&>span:last-child]:right-3"
          icon={isBalanceTooLow ? <Wallet /> : icon}
          price={isBalanceTooLow || busy ? undefined : formatCreditUnits(cost)}
          busy={busy}
          disabled={disabled && !isBalanceTooLow}
          onClick={isBalanceTooLow ? onOpenCreditsDialog : onClick}
        >
          {isBalanceTooLow ? topUpButton : children}
        </Button>
      </HoverCardTrigger>
      <HoverCardContent side="top" className="w-(--radix-hover-card-trigger-width) max-w-none">
        {costCard}
      </HoverCardContent>
    </HoverCard>
  );
}
