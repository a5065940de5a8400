/** What the chat's engine shows to the views beside the agent's store. */
import { create } from 'zustand';
import type { DailyInteractionLimit, StreamingToolCalls } from '@/lib/agent/records';

interface AgentChatState {
  /** Set while the user has no more messages for today. */
  readonly dailyLimit: DailyInteractionLimit | null;
  readonly streamingToolCalls: StreamingToolCalls;
}

export const useAgentChatState = create<AgentChatState>()(() => ({
  dailyLimit: null,
  streamingToolCalls: new Map(),
}));
