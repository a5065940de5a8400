import { Skeleton, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useIsLoadingSlow } from '../use-is-loading-slow';

export function LoadingHistory() {
  const { loading } = useLanguage().t.history;
  const isLoadingSlow = useIsLoadingSlow();
  if (!isLoadingSlow) return null;
  return (
    <div role="status" aria-label={loading.history} className="h-full overflow-hidden px-6">
      {Array.from({ length: 12 }, (_, index) => index).map((index) => (
        <div key={index} className="flex h-14 items-center gap-3.5">
          <span className="relative">
            <Skeleton className="size-11 rounded-float" />
            {index === 0 && <Spinner className="absolute inset-0 m-auto" />}
          </span>
          <Skeleton className="h-3.5 w-60 rounded-chip" />
        </div>
      ))}
    </div>
  );
}
