/** State that the chat engine shares with the views, in addition to the agent's store. */
import { create } from 'zustand';
import type { DailyInteractionLimit, StreamingToolCalls } from '@/lib/agent/records';

interface AgentChatState {
  /** Set while the user has no messages left for today. */
  readonly dailyLimit: DailyInteractionLimit | null;
  readonly streamingToolCalls: StreamingToolCalls;
  /** Changes when another conversation is opened, but not when the first message creates one. */
  readonly conversationKey: number;
}

export const useAgentChatState = create<AgentChatState>()(() => ({
  dailyLimit: null,
  streamingToolCalls: new Map(),
  conversationKey: 0,
}));
