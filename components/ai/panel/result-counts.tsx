import { Badge, Spinner } from '@/components/ui';
import { getMaxConcurrentAIJobs } from '@/lib/billing/ai-limits';
import { useGeneratorStore } from '@/stores/generator';

/** How many cards there are, besides those that still wait for their image. */
export function ResultCount() {
  const count = useGeneratorStore(({ results, totalHistory }) =>
    totalHistory > 0 ? results.filter(({ isPlaceholder }) => !isPlaceholder).length : null,
  );
  return count === null ? null : <Badge variant="count">{count}</Badge>;
}

/** How many images are on their way, of as many as there may be. */
export function RunningCount() {
  const count = useGeneratorStore(({ activePredictions }) => activePredictions.length);
  if (count === 0) return null;
  return (
    <Badge variant="accent">
      <Spinner className="size-3" />
      {count}/{getMaxConcurrentAIJobs()}
    </Badge>
  );
}

export const useIsAnyRunning = () => useGeneratorStore(({ activePredictions }) => activePredictions.length > 0);
