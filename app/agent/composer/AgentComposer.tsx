export interface AgentComposerProps {
  /** False means that the message was refused: the composer keeps it. */
  readonly onSend: (text: string, imageIds: readonly string[]) => Promise<boolean>;
  readonly onStop?: () => void;
  readonly disabled?: boolean;
  readonly placeholder?: string;
  /** A turn streams. */
  readonly isLoading?: boolean;
}

export function AgentComposer(_props: AgentComposerProps) {
  return null;
}
