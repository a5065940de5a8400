import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';

interface LoadFailureProps {
  /** Defaults to the message that there is no connection. */
  readonly text?: string;
  readonly onRetry: () => void;
  readonly className?: string;
}

/** Replaces content that could not be loaded. */
export function LoadFailure({ text, onRetry, className }: LoadFailureProps) {
  const { errors } = useLanguage().t;
  return (
    <Notice className={cn('shrink-0 items-center', className)}>
      <div className="flex items-center justify-between gap-4">
        <span>{text ?? errors.network}</span>
        <Button size="sm" onClick={onRetry}>
          {errors.tryAgain}
        </Button>
      </div>
    </Notice>
  );
}
