// Models sometimes write arguments that are almost JSON. These are repaired step by step.
import { isRecord } from '@/lib/utils/records';

const MAX_LENGTH = 24_000;
const MAX_VARIANTS = 10;

export function parseJsonObject(text: string): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** Returns the text as a valid JSON object, or null when that fails. Tries the mildest repairs first. */
export function repairToolArguments(text: string): string | null {
  const start = text.trim();
  if (!start || start.length > MAX_LENGTH) return null;
  const queue = [start];
  const seen = new Set<string>();
  for (const variant of queue) {
    if (seen.size >= MAX_VARIANTS) break;
    if (seen.has(variant)) continue;
    seen.add(variant);
    if (parseJsonObject(variant)) return variant;
    queue.push(...REPAIRS.map((repair) => repair(variant)).filter((next) => next && !seen.has(next)));
  }
  return null;
}

const REPAIRS: readonly ((text: string) => string)[] = [
  removeFences,
  normalizePunctuation,
  (text) => text.replace(/([{,]\s*)([A-Za-z_$][\w$-]*)(\s*:)/g, '$1"$2"$3'),
  requoteTexts,
  (text) => text.replace(/,(\s*[}\]])/g, '$1'),
  (text) => (/^[{[]/.test(text) || !text.includes(':') ? text : `{${text}}`),
  closeStructures,
];

function removeFences(text: string): string {
  const bare = text
    .replace(/^```(?:json)?/i, '')
    .replace(/```$/, '')
    .trim();
  const [start, end] = [bare.indexOf('{'), bare.lastIndexOf('}')];
  if (start < 0) return bare;
  return end > start ? bare.slice(start, end + 1) : bare.slice(start);
}

const JSON_PUNCTUATION_FIXES: readonly (readonly [RegExp, string])[] = [
  [/[\u201C\u201D]/g, '"'],
  [/[\u2018\u2019]/g, "'"],
  [/\uFF02/g, '"'],
  [/\uFF07/g, "'"],
  [/\uFF1A/g, ':'],
  [/\uFF0C/g, ','],
  [/\uFF5B/g, '{'],
  [/\uFF5D/g, '}'],
  [/\uFF3B/g, '['],
  [/\uFF3D/g, ']'],
];

function normalizePunctuation(text: string): string {
  return JSON_PUNCTUATION_FIXES.reduce((fixed, [wrong, right]) => fixed.replace(wrong, right), text);
}

/** 'size' and 'it\'s' become "size" and "it's". */
function requoteTexts(text: string): string {
  const requote = (content: string) =>
    `"${content.replace(/\\(.)|"/g, (found, escaped) => (found === '"' ? '\\"' : escaped === "'" ? escaped : found))}"`;
  return text
    .replace(/([{,]\s*)'((?:[^'\\]|\\.)*)'(\s*:)/g, (_, before, key, after) => before + requote(key) + after)
    .replace(/([:[,]\s*)'((?:[^'\\]|\\.)*)'(?=\s*[,}\]])/g, (_, before, value) => before + requote(value));
}

/** Closes the strings and brackets of a truncated text. Drops what is incomplete, such as a name without a value. */
function closeStructures(text: string): string {
  let quote = '';
  const closers: string[] = [];
  for (let index = 0; index < text.length; index++) {
    const character = text[index] ?? '';
    if (quote) {
      if (character === '\\') index++;
      else if (character === quote) quote = '';
    } else if (character === '"' || character === "'") quote = character;
    else if (character === '[') closers.push(']');
    else if (character === '{') closers.push('}');
    else if (character === closers.at(-1)) closers.pop();
  }
  if (closers.length === 0) return text + quote;
  const closedText = quote ? text.replace(/\\(?:u[\da-f]{0,3})?$/i, '') + quote : text;
  const withoutOpenName =
    closers.at(-1) === '}' ? closedText.replace(/([{,])\s*(["'])(?:(?!\2)[^\\]|\\.)*\2\s*:?\s*$/, '$1') : closedText;
  return (
    withoutOpenName.replace(/:\s*(?:t|tr|tru|f|fa|fal|fals|n|nu|nul|-)$/, ': null').replace(/[,.]\s*$/, '') +
    closers.reverse().join('')
  );
}
