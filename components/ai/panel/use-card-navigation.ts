import { type FocusEvent, type KeyboardEvent, useState } from 'react';
import type { AiGeneratorResult } from '@/stores/generator';
import type { CardsInView } from './use-cards-in-view';

const findCardIndex = (target: EventTarget, cards: readonly AiGeneratorResult[]): number => {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-result]') : null;
  return element ? cards.findIndex(({ id }) => id === element.dataset.result) : -1;
};

const isPicture = ({ isPlaceholder, isCensored, isFailed }: AiGeneratorResult) =>
  !isPlaceholder && !isCensored && !isFailed;

function findNextPicture(
  cards: readonly AiGeneratorResult[],
  place: number,
  step: number,
): AiGeneratorResult | undefined {
  const next = cards[place + step];
  return !next || isPicture(next) ? next : findNextPicture(cards, place + step, step);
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
  const isDrawn = cards.slice(start, end).some((card) => card.id === activeId && isPicture(card));
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const steps: Readonly<Record<string, number>> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -columns,
      ArrowDown: columns,
    };
    const step = steps[event.key];
    const place = findCardIndex(event.target, cards);
    if (step === undefined || place < 0) return;
    event.preventDefault();
    const id = findNextPicture(cards, place, step)?.id;
    if (id) event.currentTarget.querySelector<HTMLElement>(`[data-result="${CSS.escape(id)}"]`)?.focus();
  };
  const onFocus = ({ target }: FocusEvent) => setActiveId(cards[findCardIndex(target, cards)]?.id ?? null);
  return {
    tabStop: isDrawn ? activeId : (cards.slice(firstVisible, end).find(isPicture)?.id ?? null),
    navigationProps: { onKeyDown, onFocus },
  };
}
