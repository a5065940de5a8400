import { type RefObject, useEffect, useRef, useState } from 'react';
import type { ResultsHistory } from '@/client/ai/results-history';
import { Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useGeneratorStore } from '@/stores/generator';

export interface HistoryEndProps {
  readonly history: ResultsHistory;
  /** The element in which the list scrolls. */
  readonly area: RefObject<HTMLElement | null>;
}

/** The end of the history is only mentioned when the history is longer than this first page. */
const FIRST_PAGE_LENGTH = 24;

/** Placed below the last card. Loads the next cards while it is near the visible area. */
export function HistoryEnd({ history, area }: HistoryEndProps) {
  const { endOfHistory } = useLanguage().t.ai.generation;
  const { hasMoreHistory, historyOffset, isLoadingMore, results } = useGeneratorStore();
  const endMarker = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(endMarker, area, results.length);
  useEffect(() => {
    if (!isNear || !hasMoreHistory || isLoadingMore || historyOffset === 0) return;
    const timer = setTimeout(() => history.loadMoreHistory(), history.pause);
    return () => clearTimeout(timer);
  }, [isNear, hasMoreHistory, isLoadingMore, historyOffset, history]);
  return (
    <>
      <div ref={endMarker} className="h-px" />
      {/* The height is reserved because the list would otherwise jump when it is loaded again. */}
      <div className="flex min-h-7 items-end justify-center text-center text-fg-faint text-meta">
        {isLoadingMore && <Spinner className="size-4" />}
        {!hasMoreHistory && historyOffset > FIRST_PAGE_LENGTH && endOfHistory}
      </div>
    </>
  );
}

/** Measures again when the number of cards changes, because new cards may have moved the end out of view. */
function useIsNear(endMarker: RefObject<HTMLElement | null>, area: RefObject<HTMLElement | null>, cardCount: number) {
  const [cardCountWhenNear, setCardCountWhenNear] = useState<number | null>(null);
  useEffect(() => {
    if (!endMarker.current) return;
    const options = { root: area.current, rootMargin: '120px 0px' };
    const observer = new IntersectionObserver(
      (entries) => setCardCountWhenNear(entries.at(-1)?.isIntersecting ? cardCount : null),
      options,
    );
    observer.observe(endMarker.current);
    return () => observer.disconnect();
  }, [endMarker, area, cardCount]);
  return cardCountWhenNear === cardCount;
}
