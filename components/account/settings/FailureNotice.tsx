import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';

interface FailureNoticeProps {
  readonly text: string;
  readonly onRetry: () => void;
  readonly className?: string;
}

/** Stands in place of what could not be loaded. */
export function FailureNotice({ text, onRetry, className }: FailureNoticeProps) {
  const { tryAgain } = useLanguage().t.errors;
  return (
    <Notice className={cn('shrink-0 items-center', className)}>
      <div className="flex items-center justify-between gap-3">
        <span className="text-pretty">{text}</span>
        <Button size="sm" onClick={onRetry}>
          {tryAgain}
        </Button>
      </div>
    </Notice>
  );
}
