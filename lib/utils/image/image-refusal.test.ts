import { expect, test } from 'vitest';
import { ImageRefusal, readImageRefusal } from './image-refusal';

test('recognises a refusal by its message', () => {
  const refusal = new ImageRefusal('my “own” notes.png', 'too-large');
  expect(readImageRefusal(new Error(refusal.message))).toEqual(refusal);
  expect(readImageRefusal(new Error('Disk full'))).toBeNull();
});
