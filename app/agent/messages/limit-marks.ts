/**
 * Limits the nesting of Markdown because a model stuck in a loop writes thousands of nested marks, too many to render.
 */

const MAX_DEPTH = 40;
/** The time to parse Markdown grows with the square of the number of marks. */
const MAX_MARKS = 400;
/** A nested list is indented by at least two columns more than its parent. */
const MAX_INDENT = 2 * MAX_DEPTH;

/** The markers of quotes and list items. A line can begin with any number of them. */
const CONTAINERS = /^(?:\s*(?:>|[-*+](?=\s)|\d{1,9}[.)](?=\s)))*/;
const MARK = /\*+|_+|~+|[[\]]/g;

/** Whether the line must be shown as plain text. */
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
