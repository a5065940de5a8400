/*
 * Checks the rules behind the export panel without rendering it, along with the file name of the
 * archive. The cases for pixel sizes and readiness each override a part of the same valid choices.
 */
import { expect, test } from 'vitest';
import { type ExportChoices, isExportReady, isSizeValid, listExportVariants } from './export-choices';
import { getExportFileName } from './save-export';

const choices: ExportChoices = { count: 40, animatedCount: 0, format: 'png', size: '24', scales: [1, 2, 3] };

// Both limits are included. An empty text becomes the number 0, which is an integer and fails only
// at the lower limit.
test.each([
  ['16', true],
  ['1024', true],
  ['15', false],
  ['1025', false],
  ['24.5', false],
  ['', false],
])('tells whether the size "%s" is valid: %s', (size, isValid) => {
  expect(isSizeValid(size)).toBe(isValid);
});

// 168 × 144 is 7 by 6 times 24 px, enough for 40 icons. A third number is the count of pages, and
// scales given as [2, 1] are listed in ascending order.
test.each<[Partial<ExportChoices>, string[]]>([
  [{}, ['24 × 24', '48 × 48', '72 × 72']],
  [{ format: 'sprite-png' }, ['168 × 144', '336 × 288', '504 × 432']],
  [{ format: 'sprite-png', count: 0 }, ['24 × 24', '48 × 48', '72 × 72']],
  [{ format: 'sprite-png', count: 2048, size: '64', scales: [2, 1] }, ['2048 × 2048 × 2', '4096 × 4096 × 2']],
])('lists the pixel sizes of an export with the choices %o', (part, texts) => {
  expect(listExportVariants({ ...choices, ...part }).map(({ text }) => text)).toEqual(texts);
});

test.each<[Partial<ExportChoices>, boolean]>([
  [{}, true],
  [{ animatedCount: 1 }, true],
  [{ animatedCount: 1, format: 'font' }, false],
  [{ animatedCount: 1, format: 'sprite-svg' }, false],
  [{ animatedCount: 1, format: 'apng' }, false],
  [{ animatedCount: 40, format: 'apng' }, true],
  [{ size: '12' }, false],
])('tells whether an export with the choices %o is possible: %s', (part, isReady) => {
  expect(isExportReady({ ...choices, ...part })).toBe(isReady);
});

// The last name has 65 UTF-16 units, and its final character takes two of them. It is dropped
// whole instead of being cut in half at 64.
test.each([
  ['My icons!', 'png', 'My-icons--png.zip'],
  ['Ünïcode 图标', 'webp', 'Ünïcode-图标-webp.zip'],
  ['', 'svg', 'iconset-svg.zip'],
  [`${'a'.repeat(63)}𠮷`, 'png', `${'a'.repeat(63)}-png.zip`],
] as const)('the set "%s" as %s is saved as %s', (name, format, fileName) => {
  expect(getExportFileName(name, format)).toBe(fileName);
});
