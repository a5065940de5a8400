import type { PageSession } from '@/stores/session';

export interface AgentChatProps {
  readonly session: PageSession;
  readonly agentAuthToken: string;
}

/** The conversation's column, and the engine that drives it. */
export function AgentChat(_props: AgentChatProps) {
  return null;
}
