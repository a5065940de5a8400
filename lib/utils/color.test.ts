import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatHexaColor, getHexaAlphaPercent, hexaToRgba, parseColorToHexa, setHexaAlpha } from './color';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => void vi.restoreAllMocks());

test.each([
  ['#ff000080', 30, '#FF000080'],
  ['#ff0000', 30, '#FF0000FF'],
  [' rgb(255, 0, 0) ', 50, '#FF000080'],
  ['rgb( 1 ,2 , 3 )', 100, '#010203FF'],
  ['rgba(0, 128, 255, .5)', 10, '#0080FF80'],
  ['rgb(0, 0, 0, 1)', 10, '#000000FF'],
  ['rgba(999, 0, 0, 7)', 10, '#FF0000FF'],
  ['hsla(120, 100%, 50%, 0.5)', 100, '#00FF0080'],
  ['hsl(45, 300%, 50%)', 0, '#FFBF0000'],
  ['hsl(480, 100%, 25%)', 100, '#008000FF'],
  ['red', 100, null],
  ['#F00', 100, null],
  ['RGB(1, 2, 3)', 100, null],
  ['rgb(1 2 3)', 100, null],
  ['rgb(1.5, 2, 3)', 100, null],
  ['hsl(120, 100, 50)', 100, null],
  ['', 100, null],
])('reads "%s" with a default opacity of %i percent as %s', (text, alpha, hexa) => {
  expect(parseColorToHexa(text, alpha)).toBe(hexa);
  expect(console.warn).not.toHaveBeenCalled();
});

test.each(['rgba(1, 2, 3, )', 'hsla(1, 2%, 3%, 1.)'])('%s looks like a colour, but is invalid', (text) => {
  expect(parseColorToHexa(text, 100)).toBeNull();
  expect(console.warn).toHaveBeenCalledWith('Color parsing failed:', expect.any(Error));
});

test.each([
  ['#FF000080', 'hexa', '#FF000080'],
  ['#ff0000', 'hexa', '#FF0000FF'],
  ['#FF000080', 'rgba', 'rgba(255, 0, 0, 0.50)'],
  ['#000000FF', 'rgba', 'rgba(0, 0, 0, 1.00)'],
  ['#FF000080', 'hsla', 'hsla(0, 100%, 50%, 0.50)'],
  ['#808080FF', 'hsla', 'hsla(0, 0%, 50%, 1.00)'],
  ['hsl(210, 50%, 40%)', 'rgba', 'rgba(51, 102, 153, 1.00)'],
] as const)('writes %s in the format %s', (color, format, text) => {
  expect(formatHexaColor(color, format)).toBe(text);
});

test('returns a text unchanged if it is not a colour', () => {
  expect(formatHexaColor('nothing', 'rgba')).toBe('nothing');
  expect(console.error).toHaveBeenCalledWith('Format conversion failed:', expect.any(Error));
});

test('keeps every whole percent of alpha', () => {
  const percents = Array.from({ length: 101 }, (_, percent) => percent);
  expect(percents.map((percent) => getHexaAlphaPercent(setHexaAlpha('#abcdef12', percent)))).toEqual(percents);
  const bytes = [0, 1, 10, 25, 50, 75, 99, 100].map((percent) => setHexaAlpha('abcdef', percent).slice(7));
  expect(bytes).toEqual(['00', '03', '1A', '40', '80', 'BF', 'FC', 'FF']);
  expect(getHexaAlphaPercent('#000000')).toBe(100);
});

test.each([
  ['FF000080', 'rgba(255, 0, 0, 0.5019607843137255)'],
  ['#0a0b0c', 'rgba(10, 11, 12, 1)'],
  ['#00000033', 'rgba(0, 0, 0, 0.2)'],
  ['#FFF', 'rgba(0, 0, 0, 1)'],
])('converts %s to %s for CSS', (hexa, rgba) => {
  expect(hexaToRgba(hexa)).toBe(rgba);
  expect(vi.mocked(console.warn).mock.calls).toEqual(hexa === '#FFF' ? [['Invalid HEXA format: #FFF']] : []);
});
