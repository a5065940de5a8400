/** Finds the name that a model meant when the model has misspelt it. */

/** Names that differ only in case, spaces, hyphens and underscores have the same key. */
export const normalizeNameKey = (name: string): string => name.toLowerCase().replace(/[\s_-]/g, '');

/** Returns the closest name, or null when two are equally close or none is close enough. */
export function findClosestName(
  key: string,
  candidates: Iterable<readonly [key: string, name: string]>,
  maxDistance: number,
): string | null {
  let bestDistance = maxDistance + 1;
  let bestName: string | null = null;
  for (const [candidate, name] of candidates) {
    const distance = measureDistance(key, candidate, maxDistance);
    if (distance > maxDistance || distance > bestDistance) continue;
    bestName = distance < bestDistance ? name : null;
    bestDistance = distance;
  }
  return bestName;
}

/** Returns the Levenshtein distance, or infinity when it exceeds the limit. */
function measureDistance(a: string, b: string, limit: number): number {
  if (Math.abs(a.length - b.length) > limit) return Number.POSITIVE_INFINITY;
  let previousRow = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (const [row, letter] of [...a].entries()) {
    const currentRow = [row + 1];
    for (let column = 1; column <= b.length; column++) {
      const replaced = (previousRow[column - 1] ?? 0) + (letter === b[column - 1] ? 0 : 1);
      currentRow.push(Math.min(replaced, (previousRow[column] ?? 0) + 1, (currentRow[column - 1] ?? 0) + 1));
    }
    if (Math.min(...currentRow) > limit) return Number.POSITIVE_INFINITY;
    previousRow = currentRow;
  }
  return previousRow[b.length] ?? Number.POSITIVE_INFINITY;
}
