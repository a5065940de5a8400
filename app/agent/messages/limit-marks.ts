/** A model that loops writes thousands of marks, each within the one before, and no page can draw that. */

const MAX_DEPTH = 40;
/** Reading Markdown takes the square of their number. */
const MAX_MARKS = 400;
/** A list lies at least two columns deeper than the item that it is in. */
const MAX_INDENT = 2 * MAX_DEPTH;

/** Quotes and list items, of which one line can begin any number. */
const CONTAINERS = /^(?:\s*(?:>|[-*+](?=\s)|\d{1,9}[.)](?=\s)))*/;
const MARK = /\*+|_+|~+|[[\]]/g;

/** Such a line is shown as it was written. */
export function hasTooManyMarks(line: string): boolean {
  const containers = CONTAINERS.exec(line)?.[0].match(/>|[-*+]|\d+/g) ?? [];
  if (containers.length > MAX_DEPTH) return true;
  let depth = 0;
  let count = 0;
  for (const { 0: mark, index } of line.matchAll(MARK)) {
    const before = line[index - 1] ?? ' ';
    const after = line[index + mark.length] ?? ' ';
    const isOpening = mark === '[' || (mark !== ']' && /\S/.test(after) && /[\s\p{P}\p{S}]/u.test(before));
    depth = isOpening ? depth + 1 : Math.max(0, depth - 1);
    if (depth > MAX_DEPTH || ++count > MAX_MARKS) return true;
  }
  return false;
}

export function limitIndent(line: string): string {
  const text = line.trimStart();
  return line.length - text.length > MAX_INDENT ? ' '.repeat(MAX_INDENT) + text : line;
}
