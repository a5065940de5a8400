/** The head of the list covers this many pixels at the top of what scrolls. */
export const HEAD_HEIGHT = 56;

interface Edges {
  readonly top: number;
  readonly bottom: number;
}

/** The first preset of the newer list that the older one lacks. */
export function findNewPreset(before: readonly string[], now: readonly string[]): string | undefined {
  return now.find((name) => !before.includes(name));
}

export function isInView(card: Edges, container: Edges): boolean {
  return card.top >= container.top + HEAD_HEIGHT && card.bottom <= container.bottom;
}

/** Where the nearest container that scrolls stands in the window. */
export function getScrollArea(element: Element): Edges {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent?.getBoundingClientRect() ?? { top: 0, bottom: window.innerHeight };
}
