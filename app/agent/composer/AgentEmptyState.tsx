export interface AgentEmptyStateProps {
  readonly onQuickStart: (text: string) => void;
  readonly disabled: boolean;
}

export function AgentEmptyState(_props: AgentEmptyStateProps) {
  return null;
}
