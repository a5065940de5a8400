/*
 * Checks the assembled prompt sentence by sentence, and then the detection of requests for a
 * rounded tile. The prompt tests split or match the finished text, so they depend on ". " as the
 * separator and on the order of the parts. The detection tests come as two lists of subjects, many
 * of them near misses that mark where a match begins or ends.
 */
import { describe, expect, it } from 'vitest';
import { APP_USAGES } from '@/config/ai/app-usages';
import { buildIconPrompt } from './icon-prompt';
import { getIconStyle } from './icon-styles';
import { requestsRoundedTile } from './rounded-tile';

const NO_TEXT = 'Do not include any text, letters, numbers, captions, or watermarks';

describe('buildIconPrompt', () => {
  it('joins subject, style, context and canvas into sentences', () => {
    const sentences = buildIconPrompt('  a red\n\n  fox\u3000', 'glass', 'app', 'app-ai').split('. ');
    // Subject, style and context give one sentence each, the base canvas text gives two, and the
    // surface and text rules one each: 7 in all. A style or usage text that contains ". " would
    // change this count.
    expect(sentences).toHaveLength(7);
    expect(sentences.slice(0, 3)).toEqual([
      'Create a production-ready icon of a red fox',
      `Style: ${getIconStyle('liquid-glass')?.promptTemplate}`,
      `Context: ${APP_USAGES[0]?.promptSuffix}`,
    ]);
    expect(sentences[5]).toMatch(/^Default to raw artwork/);
    expect(sentences[6]).toBe(NO_TEXT);
  });

  it('uses a generic motif for an empty subject', () => {
    const prompt = buildIconPrompt(' \n ', '');
    expect(prompt).toMatch(/^Create a production-ready icon of a clear symbolic motif\. Create production-ready raw/);
    expect(prompt).toContain('Default to raw artwork');
  });

  // Ids must match exactly, including case. "constructor" would be found by a lookup on a plain
  // object, and the last row shows that a sub-usage has no effect without its usage.
  it.each([
    ['Flat', 'App', 'app-ai'],
    ['constructor', 'constructor', 'constructor'],
    ['', null, 'app-ai'],
  ])('leaves out the unknown style "%s" and usage "%s"', (style, usage, subUsage) => {
    expect(buildIconPrompt('a fox', style, usage, subUsage)).not.toMatch(/Style: |Context: /);
  });

  it('ignores a sub-usage that belongs to another usage', () => {
    expect(buildIconPrompt('a fox', '', 'game', 'app-ai')).toContain('Context: game icon, gaming aesthetic');
  });

  it('allows a single character in typographic styles', () => {
    const prompt = buildIconPrompt('a fox', 'art-text');
    expect(prompt).toContain('Style: typographic icon');
    expect(prompt).toMatch(/single stylized character or glyph only, with no extra words, captions, or brand names$/);
  });
});

describe('requestsRoundedTile', () => {
  // Some rows mark limits: six characters between 应用图标 and 背景 still count as a request, and with
  // 32 characters after "no" the negation no longer reaches the squircle.
  it.each([
    'a fox on a rounded square',
    'A ROUNDED-SQUARE app',
    'round  app-icon',
    'a squircle badge',
    'appicon plate',
    'nosquircle',
    'a fox around squares',
    '带圆角的背景',
    '应用图标一二三四五六背景',
    `no ${'x'.repeat(32)}squircle`,
  ])('finds the request in "%s"', (subject) => expect(requestsRoundedTile(subject)).toBe(true));

  // Counterparts of the limits above: seven characters are too many, and 31 keep the negation in
  // force. The four foxes are eight UTF-16 units, so the distance isn't counted in visible
  // characters.
  it.each([
    'app icon with blue background',
    '应用图标一二三四五六七背景',
    '应用图标🦊🦊🦊🦊背景',
    'no rounded corners please',
    'do not use rounded corners',
    "don't use a launcher tile",
    'remove the rounded corners and make it a squircle',
    '不要圆角矩形',
    `no ${'x'.repeat(31)}squircle`,
    'a ſquircle',
  ])('finds no request in "%s"', (subject) => expect(requestsRoundedTile(subject)).toBe(false));
});
