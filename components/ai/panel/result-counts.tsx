import { Badge, Spinner } from '@/components/ui';
import { getMaxConcurrentAIJobs } from '@/lib/billing/ai-limits';
import { useGeneratorStore } from '@/stores/generator';

/** The number of cards, without placeholders. */
export function ResultCount() {
  const count = useGeneratorStore(({ results, totalHistory }) =>
    totalHistory > 0 ? results.filter(({ isPlaceholder }) => !isPlaceholder).length : null,
  );
  return count === null ? null : <Badge variant="count">{count}</Badge>;
}

/** The number of images being generated, and the highest possible number. */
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
