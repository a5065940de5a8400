import { expect, test } from 'vitest';
import { readTransform } from './icon-transform';

test.each(['scale(0.7) rotate(-30deg)', 'rotate(30deg) scale(-1, 1)', 'matrix(1, 2, 3, 4, 5, 6) scale(2)'])(
  'parses the transform %s as the browser does',
  (text) => {
    expect(String(readTransform(text, 400))).toBe(String(new DOMMatrix(text)));
  },
);

test('rejects an unsupported transform instead of leaving it out of exports', () => {
  expect(() => readTransform('scale(2) skewX(10deg)', 400)).toThrow('skewX');
});
