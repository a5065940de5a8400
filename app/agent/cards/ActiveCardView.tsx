import type { AgentCard, CardChoice } from '@/lib/agent/cards';
import { ColorCard } from './ColorCard';
import { PaymentCard } from './PaymentCard';
import { QuestionCard } from './QuestionCard';

export interface ActiveCardViewProps {
  readonly card: AgentCard;
  readonly onSelect: (card: AgentCard, choice: CardChoice) => void;
  readonly onSkip?: (card: AgentCard) => void;
  readonly onDismiss: () => void;
  readonly disabled: boolean;
}

/** A card from the agent's text, or the payment card that a tool has requested. */
export function ActiveCardView({ card, onSelect, onSkip, onDismiss, disabled }: ActiveCardViewProps) {
  if (card.type === 'payment') return <PaymentCard card={card} onDismiss={onDismiss} disabled={disabled} />;
  const View = card.type === 'color' ? ColorCard : QuestionCard;
  return (
    <View
      card={card}
      onSelect={(choice) => onSelect(card, choice)}
      onSkip={onSkip && (() => onSkip(card))}
      disabled={disabled}
    />
  );
}
