import type { AgentCard, CardChoice } from '@/lib/agent/cards';
import type { AgentMessage, AgentToolCall, StreamingToolCalls } from '@/lib/agent/records';

export interface AgentConversationViewProps {
  readonly messages: readonly AgentMessage[];
  readonly streamingContent: string;
  readonly isStreaming: boolean;
  readonly pendingCardToolCall: AgentToolCall | null;
  readonly activeCard: AgentCard | null;
  readonly streamingToolCalls: StreamingToolCalls;
  readonly onCardSelect: (toolCall: AgentToolCall, choice: CardChoice) => void;
  readonly onCardSkip: (toolCall: AgentToolCall) => void;
  readonly onActiveCardSelect: (card: AgentCard, choice: CardChoice) => void;
  readonly onActiveCardSkip?: (card: AgentCard) => void;
  readonly onActiveCardDismiss: () => void;
}

export function AgentConversationView({ messages }: AgentConversationViewProps) {
  return messages.map(({ id, content }) => <p key={id}>{content}</p>);
}
