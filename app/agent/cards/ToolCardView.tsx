import { useMemo } from 'react';
import type { CardChoice } from '@/lib/agent/cards';
import type { AgentToolCall } from '@/lib/agent/records';
import { ColorCard } from './ColorCard';
import { ModelCard } from './ModelCard';
import { PaymentCard } from './PaymentCard';
import { QuestionCard } from './QuestionCard';
import { StyleCard } from './StyleCard';
import { toAgentCard } from './tool-card';
import { UsageCard } from './UsageCard';

export interface ToolCardViewProps {
  readonly toolCall: AgentToolCall;
  readonly onSelect: (choice: CardChoice) => void;
  readonly onSkip?: () => void;
  readonly disabled: boolean;
}

/** The card of a tool call that is waiting for the user's answer. */
export function ToolCardView(props: ToolCardViewProps) {
  const { toolCall, onSelect, onSkip, disabled } = props;
  const card = useMemo(() => toAgentCard(toolCall), [toolCall]);
  switch (card.type) {
    case 'model':
      return <ModelCard {...props} />;
    case 'style':
      return <StyleCard {...props} />;
    case 'usage':
      return <UsageCard {...props} />;
    case 'color':
      return <ColorCard card={card} onSelect={onSelect} onSkip={onSkip} disabled={disabled} />;
    case 'payment':
      return <PaymentCard card={card} onSkip={onSkip} disabled={disabled} />;
    default:
      return <QuestionCard card={card} onSelect={onSelect} onSkip={onSkip} disabled={disabled} />;
  }
}
