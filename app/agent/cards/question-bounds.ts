import type { AgentCard } from '@/lib/agent/cards';

type Bounds = Pick<AgentCard, 'options' | 'minSelections' | 'maxSelections'>;

/** How many options the user has to choose, and whether there are enough. */
export function getSelectionBounds({ options, minSelections, maxSelections }: Bounds) {
  const min = Math.max(1, minSelections ?? 1);
  const max = Math.max(min, maxSelections ?? (options.length || 1));
  return { min, max, canBeMet: options.length >= min };
}

/** The dictionary key for the bounds, with the values of its placeholders. */
export function describeSelectionBounds({ options, minSelections, maxSelections }: Bounds) {
  if (minSelections && maxSelections) {
    return { text: 'selectBetween', values: { min: minSelections, max: maxSelections } } as const;
  }
  if (minSelections && minSelections > 1) return { text: 'selectAtLeast', values: { count: minSelections } } as const;
  if (maxSelections && maxSelections < options.length) {
    return { text: 'selectUpTo', values: { count: maxSelections } } as const;
  }
  return { text: 'selectMultiple', values: {} } as const;
}
