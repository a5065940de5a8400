import { type FocusEvent, type KeyboardEvent, useEffect, useState } from 'react';
import { type AiGeneratorResult, useGeneratorStore } from '@/stores/generator';
import type { CardsInView } from './use-cards-in-view';

const findCardIndex = (target: EventTarget, cards: readonly AiGeneratorResult[]): number => {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-result]') : null;
  return element ? cards.findIndex(({ id }) => id === element.dataset.result) : -1;
};

const isImage = ({ isPlaceholder, isCensored, isFailed }: AiGeneratorResult) =>
  !isPlaceholder && !isCensored && !isFailed;

function findNextImage(
  cards: readonly AiGeneratorResult[],
  index: number,
  step: number,
): AiGeneratorResult | undefined {
  const next = cards[index + step];
  return !next || isImage(next) ? next : findNextImage(cards, index + step, step);
}

/**
 * Arrow keys move from image to image. Tab stops at only one of them because users could otherwise never tab past
 * thousands of images.
 */
export function useCardNavigation(
  cards: readonly AiGeneratorResult[],
  { start, end, firstVisible }: CardsInView,
  columns: number,
) {
  const [activeId, setActiveId] = useState<string | null>(null);
  const isGenerating = useGeneratorStore((state) => state.isGenerating);
  // After a generation, Tab leads to the new images, which come first.
  useEffect(() => {
    if (isGenerating) setActiveId(null);
  }, [isGenerating]);
  const isRendered = cards.slice(start, end).some((card) => card.id === activeId && isImage(card));
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const steps: Readonly<Record<string, number>> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -columns,
      ArrowDown: columns,
    };
    const step = steps[event.key];
    const index = findCardIndex(event.target, cards);
    if (step === undefined || index < 0) return;
    event.preventDefault();
    const id = findNextImage(cards, index, step)?.id;
    if (id) event.currentTarget.querySelector<HTMLElement>(`[data-result="${CSS.escape(id)}"]`)?.focus();
  };
  const onFocus = ({ target }: FocusEvent) => setActiveId(cards[findCardIndex(target, cards)]?.id ?? null);
  return {
    tabStop: isRendered ? activeId : (cards.slice(firstVisible, end).find(isImage)?.id ?? null),
    navigationProps: { onKeyDown, onFocus },
  };
}
