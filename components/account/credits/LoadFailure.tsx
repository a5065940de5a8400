import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';

/** Stands in place of what could not be loaded. */
export function LoadFailure({ onRetry, className }: { readonly onRetry: () => void; readonly className?: string }) {
  const { errors } = useLanguage().t;
  return (
    <Notice className={className}>
      <div className="flex items-center justify-between gap-4">
        <span>{errors.network}</span>
        <Button size="sm" onClick={onRetry}>
          {errors.tryAgain}
        </Button>
      </div>
    </Notice>
  );
}
