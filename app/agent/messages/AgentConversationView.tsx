import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { useLanguage } from '@/i18n';
import type { AgentCard, CardChoice } from '@/lib/agent/cards';
import type { AgentMessage, AgentToolCall, StreamingToolCalls } from '@/lib/agent/records';
import { ActiveCardView } from '../cards/ActiveCardView';
import { ToolCardView, type ToolCardViewProps } from '../cards/ToolCardView';
import { focusIfNothingFocused } from '../focus-if-nothing-focused';
import { AgentMessageList } from './AgentMessageList';
import { MessageBoundary } from './MessageBoundary';
import { AgentRow, WaitingDots } from './MessageRow';
import { StreamingAssistantBubble } from './StreamingAssistantBubble';
import { StreamingToolCallPreview } from './StreamingToolCallPreview';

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

interface TranscriptProps {
  readonly messages: readonly AgentMessage[];
  readonly streamed: string;
}

const EMPTY_TRANSCRIPT: TranscriptProps = { messages: [], streamed: '' };

/** The messages, the response in progress, and the pending card. */
export function AgentConversationView(props: AgentConversationViewProps) {
  const { isStreaming, streamingContent, pendingCardToolCall, activeCard, streamingToolCalls } = props;
  const { t } = useLanguage();
  const isThinking = isStreaming && !streamingContent && !pendingCardToolCall && streamingToolCalls.size === 0;
  return (
    <div className="flex flex-col gap-4">
      <Transcript messages={props.messages} streamed={isStreaming ? streamingContent : ''} isStreaming={isStreaming} />
      {[...streamingToolCalls].map(([index, call]) => (
        <StreamingToolCallPreview key={index} toolCall={call} />
      ))}
      {isThinking && (
        <AgentRow>
          <WaitingDots>{t.agent.chat.thinking}</WaitingDots>
        </AgentRow>
      )}
      {pendingCardToolCall && (
        <AgentRow>
          <PendingCard
            key={pendingCardToolCall.id}
            toolCall={pendingCardToolCall}
            onSelect={(choice) => props.onCardSelect(pendingCardToolCall, choice)}
            onSkip={() => props.onCardSkip(pendingCardToolCall)}
            disabled={isStreaming}
          />
        </AgentRow>
      )}
      {!pendingCardToolCall && activeCard && (
        <AgentRow>
          {/* The focus stays in the text box, so screen readers have to read out the question. */}
          <div aria-live="polite">
            <ActiveCardView
              key={activeCard.id}
              card={activeCard}
              onSelect={props.onActiveCardSelect}
              onSkip={props.onActiveCardSkip}
              onDismiss={props.onActiveCardDismiss}
              disabled={isStreaming}
            />
          </div>
        </AgentRow>
      )}
    </div>
  );
}

/** Takes the focus because the text box is disabled until the card is answered. */
function PendingCard(props: ToolCardViewProps) {
  const box = useRef<HTMLDivElement>(null);
  const { disabled } = props;
  useEffect(() => {
    if (!disabled) focusIfNothingFocused(box.current);
  }, [disabled]);
  return (
    <div ref={box} tabIndex={-1} className="outline-none">
      <ToolCardView {...props} />
    </div>
  );
}

/** Defers rendering, so that the page stays responsive while long texts are rendered. */
function Transcript({ messages, streamed, isStreaming }: TranscriptProps & { readonly isStreaming: boolean }) {
  const newest = useMemo(() => ({ messages, streamed }), [messages, streamed]);
  const shown = useDeferredValue(newest, EMPTY_TRANSCRIPT);
  return (
    <>
      {shown.messages.length > 0 && <Log messages={shown.messages} isStreaming={isStreaming} />}
      {shown.streamed && (
        <MessageBoundary text={shown.streamed}>
          <StreamingAssistantBubble content={shown.streamed} />
        </MessageBoundary>
      )}
    </>
  );
}

/**
 * Screen readers read out what is added, but not the messages of an opened conversation. The explicit `aria-live` keeps
 * dialogs from hiding the log, which would then be read out again.
 */
function Log({ messages, isStreaming }: Pick<AgentConversationViewProps, 'messages' | 'isStreaming'>) {
  const [isLive, setIsLive] = useState(isStreaming);
  if (isStreaming && !isLive) setIsLive(true);
  return (
    <div role="log" aria-live={isLive ? 'polite' : 'off'} className="contents">
      <AgentMessageList messages={messages} />
    </div>
  );
}
