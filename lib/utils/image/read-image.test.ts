/*
 * Checks which files `readImage` accepts and as what type, which drawings count as endless, and
 * that a refusal can be rebuilt from its message alone.
 */
import { expect, test } from 'vitest';
import { ImageRefusal, readImageRefusal } from './image-refusal';
import { isEndlessDrawing, readImage } from './read-image';
import { createBroughtFiles, ENDLESS_DRAWINGS } from './testing/brought-files';

/**
 * Awaited here because `test.each` needs the list while the tests are being registered.
 */
const files = await createBroughtFiles();

test.each(files)('$name is $mimeType', ({ name, bytes, mimeType }) => {
  const read = () => readImage(bytes, name).mimeType;
  if (mimeType) expect(read()).toBe(mimeType);
  else expect(read).toThrow(`“${name}” `);
});

test('only drawings that never end count as such, not those that can’t be read', () => {
  const endless = files.filter(({ bytes }) => isEndlessDrawing(bytes)).map(({ name }) => name);
  // Comparing arrays also compares their order, so the files have to come in the order of these
  // keys.
  expect(endless).toEqual(Object.keys(ENDLESS_DRAWINGS));
});

test('a refusal is known again by its words', () => {
  const refusal = new ImageRefusal('my “own” notes.png', 'too-large');
  expect(readImageRefusal(new Error(refusal.message))).toEqual(refusal);
  expect(readImageRefusal(new Error('Disk full'))).toBeNull();
});
