/** Pixels that the list's sticky header covers at the top of the scroll area. */
const HEAD_HEIGHT = 56;

interface Edges {
  readonly top: number;
  readonly bottom: number;
}

export function findNewPreset(before: readonly string[], now: readonly string[]): string | undefined {
  return now.find((name) => !before.includes(name));
}

export function isInView(card: Edges, container: Edges): boolean {
  return card.top >= container.top + HEAD_HEIGHT && card.bottom <= container.bottom;
}
