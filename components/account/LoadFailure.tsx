import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { isConnectionLoss } from '@/lib/utils/describe-error';

interface LoadFailureProps {
  /** Defaults to a message about the connection or the service, depending on `error`. */
  readonly text?: string;
  readonly error?: unknown;
  readonly onRetry: () => void;
  readonly className?: string;
}

/** Replaces content that could not be loaded. */
export function LoadFailure({ text, error, onRetry, className }: LoadFailureProps) {
  const { errors } = useLanguage().t;
  const reason = isConnectionLoss(error) ? errors.network : errors.serverError;
  return (
    <Notice className={cn('shrink-0 items-center', className)}>
      <div className="flex items-center justify-between gap-4">
        <span>{text ?? reason}</span>
        <Button size="sm" onClick={onRetry}>
          {errors.tryAgain}
        </Button>
      </div>
    </Notice>
  );
}
