/** Phrases that ask for a tile behind the icon, even as part of longer words. */
const TILE_PHRASES = [
  /round(?:ed)?[-\s]?(?:rectangle|square|corners?)/,
  /round(?:ed)?[-\s]+app[-\s]?icon/,
  /squircle/,
  /launcher[-\s]+(?:icon|tile|badge)/,
  /app[-\s]?icon\s+(?:background|tile|shape|plate)/,
  /icon\s+tile/,
  /圆角的?(?:矩形|方形|背景|图标|应用图标)/,
  /带圆角的?(?:背景|图标|应用图标)/,
  /超椭圆/,
  /启动器(?:图标|背景)/,
  /应用图标.{0,6}(?:背景|形状|底板)/,
];

const NEGATIONS = [/\b(?:no|without|avoid|exclude|remove|do\s+not|don't)\b/, /不要|不需要|无需|去掉|避免|禁止/];

const anyOf = (patterns: readonly RegExp[]) => `(?:${patterns.map(({ source }) => source).join('|')})`;

// No "u" flag: together with "i", it would match a long s (ſ) as an s, and it would count an emoji as one character
// instead of two in the distances.
const ROUNDED_TILE_PATTERN = new RegExp(anyOf(TILE_PHRASES), 'i');
const NEGATED_ROUNDED_TILE_PATTERN = new RegExp(`${anyOf(NEGATIONS)}.{0,32}${anyOf(TILE_PHRASES)}`, 'i');

/** Whether a single-line description asks for a rounded tile behind the icon. One negation outweighs every mention. */
export function requestsRoundedTile(subject: string): boolean {
  return ROUNDED_TILE_PATTERN.test(subject) && !NEGATED_ROUNDED_TILE_PATTERN.test(subject);
}
