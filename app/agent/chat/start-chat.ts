// Keeps the chat engine in sync with the page: the open conversation, its inline card, and the daily limit.
import { shallow } from 'zustand/shallow';
import { useAgentStore } from '@/stores/agent';
import { findLatestInlineCard, isInlineCard } from '../cards/inline-card';
import type { AgentChatEngine } from './chat-engine';
import { useAgentChatState } from './chat-state';

/** How often the reset of the daily limit is checked. One long timer would be late after the computer has slept. */
const LIMIT_CHECK_MS = 10_000;

/** Returns a function that stops the synchronization. */
export function startAgentChat(engine: AgentChatEngine): () => void {
  const abortController = new AbortController();
  // Opening a conversation updates the store in several steps, so this runs after all of them.
  const restore = () => queueMicrotask(() => !abortController.signal.aborted && engine.restoreToolCalls());
  let limitTimer: ReturnType<typeof setInterval> | undefined;
  const unsubscribers = [
    useAgentStore.subscribe(
      ({ conversationEpoch }) => conversationEpoch,
      () => {
        engine.followConversation();
        restore();
      },
    ),
    useAgentStore.subscribe(({ messagesLoading, error }) => messagesLoading || error !== null, restore),
    useAgentStore.subscribe(
      ({ messages, messagesLoading, pendingCardToolCall }) => [messages, messagesLoading, pendingCardToolCall],
      showInlineCard,
      { equalityFn: shallow },
    ),
    useAgentChatState.subscribe(({ dailyLimit }, { dailyLimit: previous }) => {
      if (dailyLimit === previous) return;
      clearInterval(limitTimer);
      if (!dailyLimit) return void engine.flushPendingToolResults();
      limitTimer = setInterval(() => {
        if (Date.now() > dailyLimit.resetAt) void engine.refreshDailyUsage(abortController.signal);
      }, LIMIT_CHECK_MS);
    }),
  ];
  engine.leaveConversation();
  restore();
  void engine.refreshDailyUsage(abortController.signal);
  return () => {
    abortController.abort();
    clearInterval(limitTimer);
    for (const unsubscribe of unsubscribers) unsubscribe();
    engine.leaveConversation();
    useAgentChatState.setState({ dailyLimit: null });
  };
}

/** Shows the latest card in the agent's text until the user sends a message. */
function showInlineCard(): void {
  const { messages, messagesLoading, pendingCardToolCall, activeCard, setActiveCard, dismissCard } =
    useAgentStore.getState();
  if (messagesLoading || pendingCardToolCall) return;
  const card = findLatestInlineCard(messages);
  if (card) setActiveCard(card);
  else if (activeCard && isInlineCard(activeCard)) dismissCard();
}
