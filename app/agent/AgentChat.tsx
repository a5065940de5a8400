import { ArrowDown } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useShallow } from 'zustand/shallow';
import { Badge, IconButton, Notice, PanelHeader, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useAgentStore } from '@/stores/agent';
import type { PageSession } from '@/stores/session';
import type { AgentChatEngine } from './chat/chat-engine';
import { useAgentChatState } from './chat/chat-state';
import { describeDailyLimit } from './chat/daily-limit';
import { useAgentChat } from './chat/use-agent-chat';
import { AgentComposer } from './composer/AgentComposer';
import { AgentEmptyState } from './composer/AgentEmptyState';
import { AgentConversationView } from './messages/AgentConversationView';
import { useStickToEnd } from './use-stick-to-end';
import { WaitingText } from './waiting';

export interface AgentChatProps {
  readonly session: PageSession;
  readonly agentAuthToken: string;
}

/** The conversation's column, and the engine that drives it. */
export function AgentChat({ session, agentAuthToken }: AgentChatProps) {
  const engine = useAgentChat(session, agentAuthToken);
  return (
    <section className="flex min-h-0 min-w-0 flex-1 flex-col">
      <ChatHeader />
      <MessageArea engine={engine} />
      <ChatFooter engine={engine} />
    </section>
  );
}

const column = 'mx-auto w-full max-w-172 px-6';

function ChatHeader() {
  const { t } = useLanguage();
  const isStreaming = useAgentStore((state) => state.isStreaming);
  const title = useAgentStore(
    ({ conversations, currentConversationId }) => conversations.find(({ id }) => id === currentConversationId)?.title,
  );
  return (
    <PanelHeader
      className="border-line border-b px-6"
      title={t.agent.title}
      badge={
        <>
          <Badge variant="outline">{t.agent.beta}</Badge>
          {title && <span className="min-w-0 shrink-999 truncate text-body text-fg-muted">/ {title}</span>}
        </>
      }
    >
      <span role="status" aria-live="polite" className="mr-2 flex items-center gap-2 text-fg-muted text-ui">
        {isStreaming && (
          <>
            <Spinner />
            {t.agent.chat.thinking}
          </>
        )}
      </span>
    </PanelHeader>
  );
}

interface PartProps {
  readonly engine: AgentChatEngine;
}

function MessageArea({ engine }: PartProps) {
  const { t } = useLanguage();
  const box = useRef<HTMLDivElement>(null);
  const { isScrolledUp, scrollToEnd } = useStickToEnd(box);
  const conversationKey = useAgentChatState((state) => state.conversationKey);
  const lastUserMessageId = useAgentStore(({ messages }) => messages.findLast(({ role }) => role === 'user')?.id);
  // Opening another conversation or sending a message scrolls to the end.
  useEffect(() => scrollToEnd(), [scrollToEnd, conversationKey, lastUserMessageId]);
  return (
    <div className="@container-size relative min-h-0 flex-1">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll this area */}
      <div ref={box} data-agent-messages="" tabIndex={0} className="-outline-offset-2 h-full overflow-y-auto">
        <div className={`${column} min-h-full py-5`}>
          <Messages engine={engine} />
        </div>
      </div>
      {isScrolledUp && (
        <div className="absolute bottom-3 left-1/2 -translate-x-1/2 rounded-full bg-float shadow-menu">
          <IconButton
            size="lg"
            className="rounded-full"
            icon={<ArrowDown />}
            label={t.agent.chat.scrollToLatest}
            onClick={() => scrollToEnd('smooth')}
          />
        </div>
      )}
    </div>
  );
}

function Messages({ engine }: PartProps) {
  const { t } = useLanguage();
  const { error, messagesLoading, ...shown } = useAgentStore(
    useShallow((state) => ({
      error: state.error,
      messagesLoading: state.messagesLoading,
      messages: state.messages,
      streamingContent: state.streamingContent,
      isStreaming: state.isStreaming,
      pendingCardToolCall: state.pendingCardToolCall,
      activeCard: state.activeCard,
    })),
  );
  const dismissCard = useAgentStore((state) => state.dismissCard);
  const streamingToolCalls = useAgentChatState((state) => state.streamingToolCalls);
  const isLocked = useIsLocked();
  /** If the prompt can't be sent, moves it to the composer because the error replaces the example prompts. */
  const startWith = async (prompt: string) => {
    if (!(await engine.sendAgentMessage(prompt))) useAgentStore.setState({ composerRequest: { prompt } });
  };
  if (error) return <Notice>{error}</Notice>;
  if (messagesLoading) {
    return <WaitingText className="justify-center py-6 text-ui">{t.agent.preview.loading}</WaitingText>;
  }
  if (shown.messages.length === 0 && !shown.streamingContent) {
    return <AgentEmptyState onQuickStart={startWith} disabled={isLocked || shown.isStreaming} />;
  }
  return (
    <AgentConversationView
      {...shown}
      streamingToolCalls={streamingToolCalls}
      onCardSelect={engine.answerToolCard}
      onCardSkip={engine.skipToolCard}
      onActiveCardSelect={engine.answerInlineCard}
      onActiveCardSkip={engine.skipInlineCard}
      onActiveCardDismiss={dismissCard}
    />
  );
}

/** Whether the user can't send messages, for a reason other than a response in progress. */
function useIsLocked(): boolean {
  const hasLimit = useAgentChatState(({ dailyLimit }) => dailyLimit !== null);
  const isWaiting = useAgentStore(
    ({ error, messagesLoading, pendingCardToolCall }) =>
      error !== null || messagesLoading || pendingCardToolCall !== null,
  );
  return hasLimit || isWaiting;
}

function ChatFooter({ engine }: PartProps) {
  const { language, t } = useLanguage();
  const { dailyLimit, conversationKey } = useAgentChatState();
  const isStreaming = useAgentStore((state) => state.isStreaming);
  const hasCard = useAgentStore((state) => state.pendingCardToolCall !== null);
  const isLocked = useIsLocked();
  const limit = dailyLimit && describeDailyLimit(dailyLimit, language);
  const { makeSelection, thinking, placeholder } = t.agent.chat;
  return (
    <div className={`${column} pt-2 pb-4`}>
      {limit && (
        <Notice variant="warning" className="mb-2">
          <strong className="font-semibold">{limit.title}</strong>
          <p className="text-fg-muted">{limit.description}</p>
        </Notice>
      )}
      <AgentComposer
        key={conversationKey}
        onSend={engine.sendAgentMessage}
        onStop={engine.stopAgentResponse}
        isLoading={isStreaming}
        disabled={isLocked}
        placeholder={limit?.placeholder ?? (hasCard ? makeSelection : isStreaming ? thinking : placeholder)}
      />
    </div>
  );
}
