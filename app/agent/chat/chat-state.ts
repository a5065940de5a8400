/** What the chat's engine shows to the views beside the agent's store. */
import { create } from 'zustand';
import type { DailyInteractionLimit, StreamingToolCalls } from '@/lib/agent/records';

interface AgentChatState {
  /** Set while the user has no more messages for today. */
  readonly dailyLimit: DailyInteractionLimit | null;
  readonly streamingToolCalls: StreamingToolCalls;
  /** Another number is another conversation. One that begins with the first message stays the same. */
  readonly visit: number;
}

export const useAgentChatState = create<AgentChatState>()(() => ({
  dailyLimit: null,
  streamingToolCalls: new Map(),
  visit: 0,
}));
