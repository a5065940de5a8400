import { hasTooManyMarks, limitIndent } from './limit-marks';

const FENCE = /^ {0,3}(`{3,}|~{3,})/;
const LIST_ITEM = /^ {0,3}([-*+]|\d{1,9}[.)])(\s|$)/;
/** HTML that may hold empty lines. */
const OPEN_HTML = /^ {0,3}<(?:(script|style|pre|textarea)\b|!--)/i;

/**
 * Splits Markdown into blocks that are rendered separately, so that a growing text changes only its last block. Blocks
 * end at empty lines, but never within code, a list or a comment. A line with too many marks is a block of its own.
 */
export function splitMarkdown(text: string): readonly string[] {
  const blocks: string[] = [];
  let lines: string[] = [];
  let fence: string | null = null;
  let endsWithGap = false;

  for (const rawLine of text.split('\n')) {
    if (fence === null && hasTooManyMarks(rawLine)) {
      if (lines.length > 0) blocks.push(lines.join('\n'));
      blocks.push(rawLine);
      lines = [];
      continue;
    }
    const line: string = fence === null ? limitIndent(rawLine) : rawLine;
    if (fence === null && endsWithGap && isNewBlock(lines, line)) {
      blocks.push(lines.join('\n'));
      lines = [];
    }
    const marker = FENCE.exec(line)?.[1];
    if (marker && fence === null) fence = marker;
    else if (fence && marker?.startsWith(fence) && line.trim() === marker) fence = null;
    endsWithGap = line.trim() === '';
    if (!endsWithGap || lines.length > 0) lines.push(line);
  }
  if (lines.length > 0) blocks.push(lines.join('\n'));
  return blocks;
}

function isNewBlock(lines: readonly string[], next: string): boolean {
  const [first = ''] = lines;
  if (lines.length === 0 || next.trim() === '' || /^\s/.test(next)) return false;
  if (LIST_ITEM.test(first) && LIST_ITEM.test(next)) return false;
  const html = OPEN_HTML.exec(first);
  if (!html) return true;
  const block = lines.join('\n').toLowerCase();
  return block.includes(html[1] ? `</${html[1].toLowerCase()}>` : '-->');
}
