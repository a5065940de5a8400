import type { AgentToolCall } from '@/lib/agent/records';
import { useAgentStore } from '@/stores/agent';

/** For questions whose answers this application knows. */
export interface ToolChoiceProps {
  readonly toolCall: AgentToolCall;
  /** Gets the id of what was chosen. */
  readonly onSelect: (id: string) => void;
  readonly onSkip?: () => void;
  readonly disabled: boolean;
}

export function useIsForIconSet({ arguments: { workspace } }: AgentToolCall): boolean {
  const shown = useAgentStore((state) => state.workspace);
  return (workspace ?? shown) === 'iconset';
}

export const readQuestion = ({ arguments: { question } }: AgentToolCall): string | undefined =>
  typeof question === 'string' && question ? question : undefined;
