interface Edges {
  readonly top: number;
  readonly bottom: number;
}

/** Returns the edges of the nearest scrollable container, relative to the window. */
export function getScrollArea(element: Element): Edges {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent?.getBoundingClientRect() ?? { top: 0, bottom: window.innerHeight };
}
