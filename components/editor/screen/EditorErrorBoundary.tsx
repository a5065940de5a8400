import { Component, type ReactNode } from 'react';
import { Button, EmptyState } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { describeError } from '@/lib/utils/describe-error';

interface Props {
  readonly children: ReactNode;
}

interface State {
  readonly failure: { readonly error: unknown } | null;
}

/**
 * Keeps a render error in one part from blanking the whole window. The stores survive it: the user can still undo and
 * save around this part, and a retry renders it again with all their work.
 */
export class EditorErrorBoundary extends Component<Props, State> {
  override state: State = { failure: null };

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error } };
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return <FailedPart error={failure.error} onRetry={() => this.setState({ failure: null })} />;
  }
}

function FailedPart({ error, onRetry }: { readonly error: unknown; readonly onRetry: () => void }) {
  const { t } = useLanguage();
  return (
    <div
      role="alert"
      className="flex min-h-dvh flex-1 items-center justify-center bg-canvas in-[[data-workspace-pane]]:min-h-0"
    >
      <EmptyState
        title={t.errors.generic}
        description={describeError(error)}
        action={<Button onClick={onRetry}>{t.errors.tryAgain}</Button>}
      />
    </div>
  );
}
