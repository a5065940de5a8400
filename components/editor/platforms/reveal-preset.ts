/** The head of the list covers this many pixels at the top of what scrolls. */
const HEAD_HEIGHT = 56;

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
