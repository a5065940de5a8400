interface Edges {
  readonly top: number;
  readonly bottom: number;
}

/** Where the nearest container that scrolls stands in the window. */
export function getScrollArea(element: Element): Edges {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent?.getBoundingClientRect() ?? { top: 0, bottom: window.innerHeight };
}
