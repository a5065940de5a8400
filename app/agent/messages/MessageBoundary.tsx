import { Component, type ReactNode } from 'react';

interface Props {
  /** Shown as it is when the message can't be drawn. */
  readonly text: string;
  readonly children: ReactNode;
}

/** One message that can't be drawn must not take the conversation away. */
export class MessageBoundary extends Component<Props, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    console.error('[Agent] A message could not be drawn:', error);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return <p className="select-text whitespace-pre-wrap break-words text-body">{this.props.text}</p>;
  }
}
