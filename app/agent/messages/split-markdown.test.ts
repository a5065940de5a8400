import { expect, test } from 'vitest';
import { splitMarkdown } from './split-markdown';

test.each([
  ['One\nline\n\nTwo', ['One\nline\n', 'Two']],
  ['```ts\na\n\nb\n```\n\nAfter', ['```ts\na\n\nb\n```\n', 'After']],
  ['1. One\n\n   more\n\n2. Two\n\nAfter', ['1. One\n\n   more\n\n2. Two\n', 'After']],
  ['<!-- a\n\nb -->\n\nAfter', ['<!-- a\n\nb -->\n', 'After']],
  ['<script>\n\nalert(1)\n\n</script>\n\nAfter', ['<script>\n\nalert(1)\n\n</script>\n', 'After']],
  ['\n\nOnly', ['Only']],
])('splits %j only between complete blocks', (text, blocks) => {
  expect(splitMarkdown(text)).toEqual(blocks);
});
