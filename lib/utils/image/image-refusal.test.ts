import { expect, test } from 'vitest';
import { ImageRefusal, readImageRefusal } from './image-refusal';

test('a refusal is known again by its words', () => {
  const refusal = new ImageRefusal('my “own” notes.png', 'too-large');
  expect(readImageRefusal(new Error(refusal.message))).toEqual(refusal);
  expect(readImageRefusal(new Error('Disk full'))).toBeNull();
});
