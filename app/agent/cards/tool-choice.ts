import type { AgentToolCall } from '@/lib/agent/records';
import { useAgentStore } from '@/stores/agent';

/** Props of cards whose options are built into the application, such as its models and styles. */
export interface ToolChoiceProps {
  readonly toolCall: AgentToolCall;
  /** Called with the id of the chosen option. */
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
