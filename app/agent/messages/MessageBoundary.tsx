import { Component, type ReactNode } from 'react';

interface Props {
  /** Shown as plain text when the message fails to render. */
  readonly text: string;
  readonly children: ReactNode;
}

/** Keeps a message that fails to render from taking down the whole conversation. */
export class MessageBoundary extends Component<Props, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    console.error('[Agent] Failed to render a message:', error);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return <p className="select-text whitespace-pre-wrap break-words text-body">{this.props.text}</p>;
  }
}
